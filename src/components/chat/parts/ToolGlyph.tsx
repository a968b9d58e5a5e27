/*
 * Draws the icon of a tool call. The tool's name leads through traitOf to a glyph, and the glyph
 * to a drawing in the table below. The cross and the check for the end of a call are part of the
 * same svg, so the component needs no state and no knowledge of the result.
 */
import type { ReactNode } from 'react'
import { type Glyph, traitOf } from '../../../../shared/tools/traits.ts'

/** What kind of tool it is. The card around it shows how the call ended: a check for a moment, or a cross. */
export function ToolGlyph({ tool }: { tool: string }) {
  // Several tools may share a glyph, so a new tool needs a drawing only if its trait brings a new
  // Glyph. The Record type of DRAWINGS then demands one.
  const { glyph } = traitOf(tool)
  // All three layers are in the markup at once, and nothing here chooses between them. That is
  // left to styles, which find them by their class names, so renaming a class changes what shows.
  return (
    <svg className="tool-glyph" data-glyph={glyph} width="16" height="16" viewBox="0 0 16 16" aria-hidden>
      <g className="glyph-drawing">{DRAWINGS[glyph]}</g>
      <path className="glyph-cross" d="m5 5 6 6m0-6-6 6" />
      <g className="glyph-done">
        <circle cx="8" cy="8" r="5" />
        <path d="m5.7 8.2 1.6 1.6 3-3.5" />
      </g>
    </svg>
  )
}

/** In a box of 16 units. */
const DRAWINGS: Record<Glyph, ReactNode> = {
  file: <path d="M4 2.5h5l3 3v8H4zM9 2.5v3h3" />,
  command: (
    <>
      <path d="m3 4.5 3.5 3.5L3 11.5" />
      <path className="glyph-pulse" d="M8.5 11.5H13" />
    </>
  ),
  search: (
    <>
      <circle cx="7" cy="7" r="4.3" />
      <path d="m10.2 10.2 3.3 3.3" />
      <path className="glyph-hand" d="M7 7V4.6" />
    </>
  ),
  web: (
    <>
      <circle cx="8" cy="8" r="5.7" />
      <path d="M2.3 8h11.4" />
      <ellipse className="glyph-hand" cx="8" cy="8" rx="2.4" ry="5.7" />
    </>
  ),
  db: (
    <>
      <ellipse cx="8" cy="4" rx="4.6" ry="1.8" />
      <path d="M3.4 4v8c0 1 2 1.8 4.6 1.8s4.6-.8 4.6-1.8V4M3.4 8c0 1 2 1.8 4.6 1.8s4.6-.8 4.6-1.8" />
    </>
  ),
  test: (
    <>
      <rect x="2.8" y="2.8" width="10.4" height="10.4" rx="2.4" />
      <path className="glyph-check" pathLength="1" d="m5.4 8.3 1.9 1.9 3.4-4.1" />
    </>
  ),
  lsp: (
    <>
      <path d="M8 8V4.7M8 8l2.9 1.7M8 8l-2.9 1.7" />
      <circle cx="8" cy="3.4" r="1.3" />
      <circle cx="12" cy="10.3" r="1.3" />
      <circle cx="4" cy="10.3" r="1.3" />
    </>
  ),
  image: (
    <>
      <rect x="2.3" y="3.3" width="11.4" height="9.4" rx="1.6" />
      <circle cx="5.8" cy="6.4" r="1" />
      <path d="m3 11.6 3.4-3 2.4 2 1.9-1.7 2.7 2.4" />
    </>
  ),
  tool: <path d="M8 2.2 9.6 6.4 13.8 8 9.6 9.6 8 13.8 6.4 9.6 2.2 8 6.4 6.4z" />,
}
