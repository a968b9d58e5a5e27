const MIN = 320
/** What stays free beside the panel. */
const WORK_MIN = 280

export const maxPanelWidth = (windowWidth: number): number =>
  Math.max(MIN, Math.min(Math.floor(windowWidth * 0.8), windowWidth - WORK_MIN))

export const fitPanelWidth = (width: number, windowWidth: number): number =>
  Math.min(Math.max(Math.round(width), MIN), maxPanelWidth(windowWidth))

export const balancedPanelWidth = (windowWidth: number): number =>
  fitPanelWidth(windowWidth * 0.55, windowWidth)

/** The width that a key on the panel's edge asks for; null for a key that asks for none. */
export function panelWidthByKey(
  { key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>,
  width: number,
  windowWidth: number,
): number | null {
  const step = shiftKey ? 80 : 24
  const widths: Record<string, number> = {
    ArrowRight: width + step,
    ArrowLeft: width - step,
    PageUp: width + 80,
    PageDown: width - 80,
    Home: MIN,
    End: maxPanelWidth(windowWidth),
    Enter: balancedPanelWidth(windowWidth),
    ' ': balancedPanelWidth(windowWidth),
  }
  const wanted = Object.hasOwn(widths, key) ? widths[key] : undefined
  return wanted === undefined ? null : fitPanelWidth(wanted, windowWidth)
}
