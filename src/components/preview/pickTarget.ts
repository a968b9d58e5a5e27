/*
 * Checks the preview targets that come in as unknown data, and chooses the one that a request of
 * the agent means.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { PreviewTarget } from '../../../shared/workspace/preview.ts'
import type { PreviewAutoTarget } from '../../store/state/workspace.ts'

const KINDS = ['dev', 'static', 'file', 'artifact'] as const
const RUNTIMES = ['python', 'custom', 'go'] as const

/**
 * Gives null for an unknown kind or a label that is empty or no string. An unlisted runtime such
 * as 'npm' is no reason to refuse: the key is just left out.
 */
function parsePreviewTarget(value: unknown): PreviewTarget | null {
  if (!isRecord(value)) return null
  const kind = KINDS.find((one) => one === value.kind)
  const runtime = RUNTIMES.find((one) => one === value.runtime)
  const { label, dir } = value
  if (!kind || typeof label !== 'string' || !label) return null
  return { kind, label, dir: typeof dir === 'string' ? dir : '', ...(runtime && { runtime }) }
}

export const previewTargets = (answer: unknown): PreviewTarget[] =>
  (Array.isArray(answer) ? answer : []).map(parsePreviewTarget).filter((target) => target !== null)

/** What the agent means, among the targets that there are. */
export function pickTarget(
  { kind, dir, runtime = 'npm' }: PreviewAutoTarget,
  targets: readonly PreviewTarget[],
): PreviewTarget | undefined {
  // Tests for each kind, the preferred first. For 'static', a file wins over a folder wherever the
  // two stand in the list. A dev target without a runtime counts as 'npm'.
  const wanted = {
    dev: [(one: PreviewTarget) => one.kind === 'dev' && (one.runtime ?? 'npm') === runtime],
    artifact: [(one: PreviewTarget) => dir !== undefined && one.dir === dir],
    static: [(one: PreviewTarget) => one.kind === 'file', (one: PreviewTarget) => one.kind === 'static'],
  }[kind]
  // When no test fits, the first target is taken, so the result is undefined only for an empty
  // list.
  return wanted.map((fits) => targets.find(fits)).find(Boolean) ?? targets[0]
}
