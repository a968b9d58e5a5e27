import type { CSSProperties } from 'react'

export interface IconLook {
  size?: number
  strokeWidth?: number
  className?: string
  style?: CSSProperties
}

interface LineIconProps extends IconLook {
  d: string
  /** What stays in the background of the drawing. */
  back?: string
  backOpacity?: number
}

/** The base of the page's own icons: lines on a grid of 24, in the colour of the text. */
export function LineIcon({
  size = 16,
  strokeWidth = 1.6,
  d,
  back,
  backOpacity = 0.5,
  ...look
}: LineIconProps) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
      {...look}
    >
      <path d={d} />
      {back && <path d={back} opacity={backOpacity} />}
    </svg>
  )
}
