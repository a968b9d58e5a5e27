/** One drawing a section, on a canvas of 40 by 40. */
const GLYPHS: Readonly<Record<string, string>> = {
  general: 'M36 20A16 16 0 1 1 4 20A16 16 0 1 1 36 20M20 4v4M20 32v4M4 20h4M32 20h4M20 20L29 11',
  appearance: 'M5 5h20v20H5ZM13 13h20v20H13ZM13 37h24M37 13v24',
  notifications:
    'M9 29L12 26V18a8 8 0 0 1 16 0v8l3 3ZM18 32h4M20 3v4M30 8l3-3M10 8L7 5M3 37h11l2-3 3 5 3-4 2 2h13',
  voice: 'M3 20h34M6 18v4M10 16v8M14 14v12M18 9v22M22 9v22M26 14v12M30 16v8M34 18v4',
  agent:
    'M20 5L34.27 15.36L28.82 32.14L11.18 32.14L5.73 15.36ZM20 20L20 5M20 20L34.27 15.36M20 20L28.82 32.14M20 20L11.18 32.14M20 20L5.73 15.36M19 4h2v2h-2ZM33.27 14.36h2v2h-2ZM27.82 31.14h2v2h-2ZM10.18 31.14h2v2h-2ZM4.73 14.36h2v2h-2Z',
  privacy:
    'M20 4L34 9V20c0 8-6 13-14 16c-8-3-14-8-14-16V9ZM20 10L28.5 13V20c0 5-3.5 8-8.5 10c-5-2-8.5-5-8.5-10V13ZM15 20l6-6M15 24l10-10M17 26l8-8M19 28l6-6',
  memory:
    'M20 8C15 5 9 5 5 7v24c4-2 10-2 15 1c5-3 11-3 15-1V7c-4-2-10-2-15 1v24M10 13h5M10 18h5M25 13h5M25 18h5',
  mcp: 'M14 4v8M26 4v8M9 12h22v8a11 11 0 0 1-22 0ZM20 31v6M15 18h10',
  plugins: 'M5 5h20v20H5ZM15 15h20v20H15ZM20 20h10M20 25h10M20 30h6',
  models: 'M20 5L35 13L20 21L5 13ZM5 20l15 8l15-8M5 27l15 8l15-8',
  providers:
    'M15 15h10v10H15ZM20 15V8M20 25v7M15 20H8M25 20h7M17 2h6v6h-6ZM17 32h6v6h-6ZM2 17h6v6H2ZM32 17h6v6h-6Z',
  preview: 'M8 4h17l7 7v25H8ZM25 4v7h7M16 18v11l9-5.5Z',
  editor: 'M8 4h17l7 7v25H8ZM25 4v7h7M13 17h6M13 22h14M13 27h10',
  terminal: 'M4 7h32v26H4ZM10 15l5 5l-5 5M19 26h10',
}

/** Stands for a section in the head of its page. One without a drawing has an empty canvas. */
export const SectionGlyph = ({ kind }: { kind: string }) => (
  <svg
    className="set-glyph"
    viewBox="0 0 40 40"
    fill="none"
    stroke="currentColor"
    strokeLinecap="square"
    strokeLinejoin="miter"
    aria-hidden
  >
    <path d={GLYPHS[kind]} />
  </svg>
)
