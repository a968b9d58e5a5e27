import { joinWorkspacePath, parentPath } from '../../lib/paths.ts'

/**
 * How the work of a run can be looked at, if nobody opens a preview before its end. `dir` is the folder of a start page,
 * or any other page itself.
 */
export type PreviewCandidate = { ws: string } & (
  | { kind: 'static'; dir: string }
  | { kind: 'dev'; runtime: 'npm' | 'python' | 'go' }
)

const WEB_FILE = /\.(html|tsx|jsx|vue|css|js)(?:[?#].*)?$/i

export function previewOfFile(path: string, ws: string): PreviewCandidate | null {
  const ending = WEB_FILE.exec(path)?.[1]
  if (!ending) return null
  if (ending.toLowerCase() !== 'html') return { kind: 'dev', runtime: 'npm', ws }
  const page = path.replace(/[?#].*/, '')
  return { kind: 'static', dir: /(^|[/\\])index\.html$/i.test(page) ? parentPath(path) : page, ws }
}

/** Of several pages the first stands for all, unless a start page follows. */
export const laterPreview = (
  before: PreviewCandidate | null,
  next: PreviewCandidate | null,
): PreviewCandidate | null => {
  const isOneMore = next?.kind === 'static' && before?.kind === 'static' && /\.html$/i.test(next.dir)
  return next && !isOneMore ? next : before
}

const SERVES = new RegExp(
  [
    'npm\\s+(?:run\\s+)?(?:build|dev|start|serve)',
    '(?:yarn|pnpm)\\s+(?:build|dev|start)',
    'vite',
    'next\\s+(?:dev|build|start)',
    'webpack',
    'ng\\s+serve',
    'python3?\\s+-m\\s+http\\.server',
    'go\\s+run',
    'serve',
  ]
    .map((words) => `\\b${words}\\b`)
    .join('|'),
  'i',
)
const MAINTAINS = /\b(?:test|lint|install|ci|typecheck|check)\b/i
const NAMES_A_SERVER = /\b(?:dev|start|serve|build)\b/i

export function previewOfCommand(command: string, ws: string): PreviewCandidate | null {
  if (!SERVES.test(command)) return null
  if (MAINTAINS.test(command) && !NAMES_A_SERVER.test(command)) return null
  const runtime = /python/i.test(command) ? 'python' : /\bgo\s+run\b/i.test(command) ? 'go' : 'npm'
  return { kind: 'dev', runtime, ws }
}

type PreviewStart = { kind: 'static'; target: string } | { kind: 'dev'; runtime: string }

/** What to start for it while this workspace is open. */
export function previewStart(candidate: PreviewCandidate, workspace: string): PreviewStart | null {
  if (candidate.ws && workspace && candidate.ws !== workspace) return null
  if (candidate.kind === 'dev') return { kind: 'dev', runtime: candidate.runtime }
  const dir = candidate.dir.replace(/\/+$/, '')
  if (!dir) return { kind: 'static', target: workspace }
  const isAbsolute = /^(?:[a-z]:)?\//i.test(dir)
  return { kind: 'static', target: isAbsolute ? dir : joinWorkspacePath(workspace, dir) }
}
