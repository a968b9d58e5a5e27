import { basename, resolve } from 'node:path'
import type { PreviewHint } from '../../../../shared/run/events.ts'
import { withSlashes } from './taskReport.ts'

/** The first that fits one of the changed files says what the preview shows. */
const PROJECTS: readonly (readonly [file: RegExp, hint: PreviewHint])[] = [
  [/(^|\/)package\.json$/, { kind: 'dev', runtime: 'npm', label: 'dev server' }],
  [/(^|\/)go\.mod$/, { kind: 'dev', runtime: 'go', label: 'go run .' }],
  [/(^|\/)((manage|app|main|server|run)\.py|requirements\.txt)$/i, { kind: 'dev', runtime: 'python' }],
  [/(^|\/)index\.html$/i, { kind: 'static', label: 'index.html' }],
]

const ARTIFACT = /\.(pdf|png|jpe?g|gif|webp|svg|bmp|ico|md|markdown|txt|json|csv|xml|mp4|webm|mp3|wav|ogg)$/i
const SOURCE = /\.(html?|css|m?js|cjs|jsx|tsx?|py|go|rs|java|kt|swift|c|h|cpp|hpp|cs|php|rb|sh|vue|svelte)$/i

/** What there is to see of a run's work; null when there is nothing. */
export function previewHint(touchedFiles: ReadonlySet<string>, workspace: string): PreviewHint | null {
  const files = [...touchedFiles].map(withSlashes)
  const project = PROJECTS.find(([name]) => files.some((file) => name.test(file)))
  if (project) return project[1]
  const artifact = [...touchedFiles].findLast((file) => ARTIFACT.test(file))
  if (artifact) return { kind: 'artifact', dir: resolve(workspace, artifact), label: basename(artifact) }
  return files.some((file) => SOURCE.test(file)) ? { kind: 'static', label: 'workspace folder' } : null
}
