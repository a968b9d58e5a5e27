import { leafName } from '../../../lib/paths.ts'
import { cardFamily, isMcpTool, isSearchTool } from './toolTables.ts'

type Args = Readonly<Record<string, unknown>>

/** What a call works on. */
export interface ToolTarget {
  text: string
  isPath: boolean
}

const FAMILY_VERBS = {
  mcp: 'MCP',
  browser: 'BROWSER',
  bash: 'RUN',
  write: 'CREATE',
  edit: 'EDIT',
  think: 'PLAN',
  read: 'READ',
  other: 'READ',
}

export const toolVerb = (tool: string): string =>
  isSearchTool(tool) ? 'SEARCH' : FAMILY_VERBS[cardFamily(tool)]

/** The arguments that name the target, for tools whose other ones would mislead. */
const TARGET_KEYS: [RegExp, string[]][] = [
  [/^(?:run_command|run_background|stop_process)$/, ['command', 'cmd']],
  [/^(?:search_files|code_search|web_search|search_web)$/, ['pattern', 'query']],
  [/^(?:web_fetch$|browser_)/, ['url']],
  [/^(?:todo_write|task|use_skill)$/, ['title', 'id', 'skill', 'prompt']],
]

export function toolTarget(tool: string, args: Args): ToolTarget {
  const keys = TARGET_KEYS.find(([names]) => names.test(tool))?.[1]
  if (keys) return { text: firstText(args, keys), isPath: false }
  const file = firstText(args, ['path', 'file'])
  if (file) return { text: file, isPath: true }
  const key = ['command', 'pattern', 'url', 'query', 'template', 'id', 'action', 'prompt'].find(
    (name) => args[name] !== undefined && args[name] !== null,
  )
  const value = key && args[key]
  if (typeof value !== 'string') return { text: '', isPath: false }
  // A pattern may look like a path, and its last part alone would say something else.
  return { text: shortened(value), isPath: !isSearchTool(tool) && looksLikePath(value) }
}

const firstText = (args: Args, keys: string[]): string =>
  keys.map((key) => args[key]).find((value): value is string => typeof value === 'string' && value !== '') ??
  ''

function shortened(value: string): string {
  if (looksLikePath(value)) return value.length > 44 ? `…${value.slice(-43)}` : value
  return value.length > 96 ? `${value.slice(0, 96)}…` : value
}

const PATH_KEYS =
  /^(?:path|file|filepath|filename|dir|directory|folder|root|cwd|target|dest|destination|worktree|out|output|outpath|outfile|outdir|outputpath|outputfile|outputdir|source|src)$/i

const looksLikePath = (value: string): boolean => value.length < 260 && /^\S*[/\\]\S*$/.test(value)

/** Whether an argument is the path of something. */
export const isPathArgument = (key: string, value: string): boolean =>
  PATH_KEYS.test(key) || looksLikePath(value)

/** What the head of a card says about its target: a chip, and what stands beside it. */
export interface TargetLine {
  chip: string
  text: string
}

export function targetLine(tool: string, { text, isPath }: ToolTarget): TargetLine {
  const name = (isPath ? leafName(text) : text) || tool
  const family = cardFamily(tool)
  if (family === 'mcp') return { chip: tool.split('__')[1] ?? '', text: name }
  const url = family === 'browser' && URL.canParse(text) && new URL(text)
  if (url) return { chip: url.hostname, text: (url.pathname === '/' ? '' : url.pathname) + url.search }
  const isNamedByChip = isPath && (family === 'write' || family === 'edit')
  return isNamedByChip ? { chip: name, text: '' } : { chip: '', text: name }
}

export const plainToolName = (tool: string): string => (isMcpTool(tool) ? tool.slice('mcp__'.length) : tool)
