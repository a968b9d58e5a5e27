/** A compass rose: eight points in two rings. */
export function HomeGlyph() {
  // All is centred on 24 in a box of 48: the long points touch the edges, the short ones end at 7
  // and 41. The colour is that of the surrounding text.
  return (
    <svg viewBox="0 0 48 48" className="home-glyph" fill="none" stroke="currentColor" aria-hidden>
      <circle cx="24" cy="24" r="18.5" opacity=".35" />
      <circle cx="24" cy="24" r="13" opacity=".22" />
      <path d="M24 0l3.4 15.8L41 7l-8.8 13.6L48 24l-15.8 3.4L41 41l-13.6-8.8L24 48l-3.4-15.8L7 41l8.8-13.6L0 24l15.8-3.4L7 7l13.6 8.8z" />
      <path d="M30.5 4.5l-1 4.6M43.5 17.5l-4.6 1M17.5 43.5l1-4.6M4.5 30.5l4.6-1" opacity=".5" />
      <circle cx="24" cy="24" r="2" fill="currentColor" stroke="none" />
    </svg>
  )
}
