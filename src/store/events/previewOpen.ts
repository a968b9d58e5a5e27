import type { EventOf, PreviewHint } from '../../../shared/run/events.ts'
import type { PreviewAutoTarget } from '../state/workspace.ts'
import type { AppState } from '../state.ts'
import type { Effect } from './effect.ts'

/** The agent shows its work. A preview that the user has closed in this run opens only for an address. */
export const previewOpen: Effect<'preview_open'> = ({ store, run }, event) => {
  const { ws, url = '', previewHint: hint } = event
  const isHere = !ws || ws === store.workspace
  // After its report a run only says what there may be to see.
  if (run.final && hint && !url) return { after: (now) => void (isHere && now.offerPreview(hint)) }
  const isWanted = !run.userClosedPreview || /^https?:\/\//i.test(url)
  return {
    state: isHere && isWanted ? withPreview(store, event) : {},
    after: ({ refreshPreviewStatus }) => void refreshPreviewStatus(),
  }
}

export function withPreview(
  store: AppState,
  { ws, url = '', previewHint: hint }: Omit<EventOf<'preview_open'>, 'type'>,
): Partial<AppState> {
  const previewWs = ws || store.workspace
  const isShown = store.previewOpen && hint !== undefined && isSameTarget(store.previewAuto, hint)
  // An address alone is news too: the user may be looking at the agent's browser.
  const target = hint ?? (url ? ({ kind: 'static' } as const) : undefined)
  return {
    previewOpen: true,
    previewWs,
    ...(url && { previewUrl: url }),
    ...(target && !isShown && { previewAuto: targetOf(target, url, previewWs, store.previewAuto) }),
  }
}

const targetOf = (
  { kind, dir, runtime, label }: PreviewHint,
  url: string,
  ws: string,
  previous: PreviewAutoTarget | null,
): PreviewAutoTarget => ({
  seq: (previous?.seq ?? 0) + 1,
  kind,
  ...(dir && { dir }),
  ...(runtime && { runtime }),
  ...(label && { label }),
  ...(url && { isServed: true }),
  ws,
})

const isSameTarget = (target: PreviewAutoTarget | null, hint: PreviewHint): boolean =>
  target?.kind === hint.kind &&
  plainDir(target.dir) === plainDir(hint.dir) &&
  (target.runtime ?? '') === (hint.runtime ?? '')

const plainDir = (dir = ''): string => dir.replaceAll('\\', '/').replace(/\/+$/, '').toLowerCase()
