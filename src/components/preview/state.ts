import type { DevStatus, PreviewStatus } from '../../../shared/workspace/preview.ts'
import type { PreviewError } from '../../lib/devLog.ts'

export type PreviewPhase = 'error' | 'loading' | 'ready' | 'idle'

interface Seen {
  status: PreviewStatus | null
  url: string
  error: PreviewError | null
  page: { isLoading: boolean; failure: string | null }
}

/** What the light beside the preview says. */
export function previewPhase({ status, url, error, page }: Seen): PreviewPhase {
  const dev = status?.dev
  // A server that has failed says nothing of the page that another one serves.
  const hasFailed = dev?.state === 'error' && !status?.static.running
  if (hasFailed || error || page.failure !== null) return 'error'
  if (isStarting(dev) || page.isLoading) return 'loading'
  return url || status?.static.running || dev?.running ? 'ready' : 'idle'
}

export const isStarting = (dev: DevStatus | undefined): boolean =>
  dev?.state === 'starting' || (dev?.running === true && !dev.url)

/** The key of what the page comes from. */
export function sourceOf(status: PreviewStatus | null): string {
  if (status?.dev.running) return 'preview.dev'
  return status?.static.running ? 'preview.static' : 'preview.targets'
}

/** Servers that the agent has started, beside the one that is managed here. */
export const agentServers = ({ agentUrls, url }: DevStatus): string[] =>
  [...new Set(agentUrls)].filter((one) => one && one !== url).slice(0, 6)

/** The command behind a development server. For npm its status names the script alone. */
export const commandOf = ({ script = 'dev' }: DevStatus): string =>
  /^(dev|start|serve)$/.test(script) ? `npm run ${script}` : script

/** The address is that of a server that is running already. */
export const isServed = (url: string, status: PreviewStatus | null): boolean =>
  url !== '' && (url === status?.static.url || url === status?.dev.url)

export const errorToShow = (
  error: PreviewError | null,
  dev: DevStatus | undefined,
  isDismissed: boolean,
): PreviewError | null => error ?? (dev?.state === 'error' && !isDismissed ? { reason: 'startFailed' } : null)

const ZOOM = { min: 50, max: 150 }
export const ZOOM_STEP = 10

/** A zoom that the page can have. The settings file may hold any number. */
export const clampZoom = (zoom: number): number => Math.min(ZOOM.max, Math.max(ZOOM.min, Math.round(zoom)))

/** The last eight addresses, the newest first. */
export const withAddress = (history: readonly string[], url: string): string[] =>
  [url, ...history.filter((one) => one !== url)].slice(0, 8)
