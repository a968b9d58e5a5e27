/** The product's mark. It keeps its colours in every theme. */
export function BrandMark({ size = 20 }: { size?: number }) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 1024 1024"
      className="brand-mark"
      role="img"
      aria-label="VAVEDI"
    >
      <rect width="1024" height="1024" rx="216" fill="#A3E635" />
      <path d="M0 120H286L500 596L714 120H1000L632 900H368Z" transform="translate(202 202) scale(.62)" />
    </svg>
  )
}
