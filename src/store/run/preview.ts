import type { AppStore } from '../appStore.ts'
import type { AppState } from '../state.ts'
import { previewStart } from './previewCandidate.ts'
import { runRecord } from './record.ts'

/** A preview that the user closes during a run stays closed at its end. */
export function notePreviewClosed(closed: boolean): void {
  runRecord().userClosedPreview = closed
}

/** For another workspace: what was built in the last one opens nothing here. */
export function forgetPreviewWishes(): void {
  Object.assign(runRecord(), { preview: null, agentOpenedPreview: false, userClosedPreview: false })
}

/** What the user looks at beside the chat. */
export const placeOf = ({ rail, activeTab }: AppState): string =>
  rail === 'editor' ? `${rail} ${activeTab}` : rail

/** Whether a finished run may show its work unasked: who has gone elsewhere meanwhile is reading there. */
export function mayShowWork(store: AppState): boolean {
  const { userClosedPreview, begunAt = placeOf(store) } = runRecord()
  return !userClosedPreview && (store.previewOpen || placeOf(store) === begunAt)
}

/** Shows what the run has built, unless the agent has done so or the user wants none. */
export function autoOpenPreview(store: AppStore): void {
  const run = runRecord()
  const candidate = run.preview
  run.preview = null
  if (!candidate || run.agentOpenedPreview || !mayShowWork(store)) return
  const start = previewStart(candidate, store.workspace)
  if (start?.kind === 'static') void store.startStaticPreview(start.target)
  if (start?.kind === 'dev') void store.offerPreview(start)
}
