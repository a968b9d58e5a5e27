/** `<preview-frame>`: a page with a storage of its own, without the bridge. The platform defines it in the window's page. */
export interface PreviewFrame extends HTMLElement {
  /** Another address navigates the same frame. */
  src: string
  reload(): Promise<void>
  /** What it shows now; empty while it can't tell. */
  address(): Promise<string>
  /** Length of the body's markup; -1 without a body. */
  bodyLength(): Promise<number>
}

/** What it tells, with what it sends along. */
export interface FrameReports {
  loading: undefined
  ready: undefined
  stopped: undefined
  failed: { code: number; text: string; mainFrame: boolean }
  console: { level: unknown; text: string }
}
export type FrameHears = { [R in keyof FrameReports]: (detail: FrameReports[R]) => void }

const NAME = 'preview-frame'

export const hasFrames = (): boolean => customElements.get(NAME) !== undefined

/** Puts a frame into this place. It is removed by itself. */
export function openFrame(place: HTMLElement, hears: FrameHears): PreviewFrame {
  const frame = document.createElement(NAME) as PreviewFrame
  for (const [name, hear] of Object.entries(hears)) {
    frame.addEventListener(name, (event) =>
      (hear as (detail: unknown) => void)((event as CustomEvent).detail),
    )
  }
  place.append(frame)
  return frame
}

/** An aborted navigation, such as one that a newer one has replaced. */
const ABORTED = -3

/** Why the page can't be seen; nothing for what the user doesn't notice. */
export function loadFailure({ code, text, mainFrame }: FrameReports['failed']): string | null {
  if (mainFrame === false || code === ABORTED) return null
  return text || `error ${code}`
}
