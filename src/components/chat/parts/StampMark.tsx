/*
 * Draws the small sign that goes with the stamp of a notice, picked from a table of line drawings
 * in a box of 12 units.
 */
import type { ReactNode } from 'react'
import type { NoticeStamp } from './notices.ts'

export const StampMark = ({ stamp }: { stamp: NoticeStamp }) => (
  <svg className="stamp-mark" width="12" height="12" viewBox="0 0 12 12" aria-hidden>
    {DRAWINGS[stamp]}
  </svg>
)

/**
 * The Record type makes a stamp without a drawing a type error. StampMark reads the table only
 * while rendering, so it may stand below.
 */
const DRAWINGS: Record<NoticeStamp, ReactNode> = {
  build: <path d="M3 8 8.5 1.5 10 3 4.5 8zM2 10.5h8" />,
  plan: (
    <>
      <path d="M1.5 1.5h9v9h-9zM6 1.5v2.7m0 3.6v2.7M1.5 6h2.7m3.6 0h2.7" />
      <circle cx="6" cy="6" r="1.8" />
    </>
  ),
  debug: (
    <>
      <circle cx="6" cy="6" r="3" />
      <path d="M6 .8v3.4m0 3.6v3.4M.8 6h3.4m3.6 0h3.4" />
    </>
  ),
  review: (
    <path d="M1 6c1.2-2.2 3-3.4 5-3.4S9.8 3.8 11 6c-1.2 2.2-3 3.4-5 3.4S2.2 8.2 1 6zM4.4 6l1.2 1.2 2-2.4" />
  ),
  checkpoint: <path d="M3 1.5h6v9L6 8.2 3 10.5zM4.8 4.3h2.4" />,
}
