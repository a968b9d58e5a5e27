import type { AppStore } from '../appStore.ts'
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

/** Shows what the run has built, unless the agent has done so or the user wants none. */
export function autoOpenPreview(store: AppStore): void {
  const run = runRecord()
  const candidate = run.preview
  run.preview = null
  if (!candidate || run.agentOpenedPreview || run.userClosedPreview) return
  const start = previewStart(candidate, store.workspace)
  if (start?.kind === 'static') void store.startStaticPreview(start.target)
  if (start?.kind === 'dev') void store.offerDevPreview(start.runtime)
}
