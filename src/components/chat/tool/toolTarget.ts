import { textIn } from '../../../../shared/base/text.ts'
import { type Action, traitOf } from '../../../../shared/tools/traits.ts'
import { leafName } from '../../../lib/paths.ts'
import { lookOf } from './looks.ts'

type Args = Readonly<Record<string, unknown>>

/** What a call works on. */
export interface ToolTarget {
  text: string
  isPath: boolean
}

/**
 * The arguments that name the target, for calls whose other ones would mislead: a search names what it looks for, not
 * the folder.
 */
const TARGET_KEYS: { [A in Action]?: string[] } = {
  search: ['pattern', 'query'],
  browse: ['url', 'path', 'action'],
  move: ['source'],
  run: ['command', 'cmd', 'path', 'action'],
  plan: ['title', 'id', 'skill', 'slug', 'prompt'],
}
const OTHER_KEYS = ['command', 'pattern', 'url', 'query', 'template', 'id', 'action', 'prompt']

export function toolTarget(tool: string, args: Args): ToolTarget {
  const keys = TARGET_KEYS[traitOf(tool).does]
  const named = (keys ?? ['path', 'file']).find((key) => textIn(args[key]))
  if (named) return { text: textIn(args[named]), isPath: PATH_KEYS.test(named) }
  const other = keys ? undefined : OTHER_KEYS.find((key) => args[key] !== undefined && args[key] !== null)
  const text = other ? textIn(args[other]) : ''
  return { text: shortened(text), isPath: looksLikePath(text) }
}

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
  const { tone } = lookOf(tool)
  if (tone === 'mcp') return { chip: tool.split('__')[1] ?? '', text: name }
  const url = tone === 'browse' && URL.canParse(text) && new URL(text)
  if (url) return { chip: url.hostname, text: (url.pathname === '/' ? '' : url.pathname) + url.search }
  const isNamedByChip = isPath && (tone === 'create' || tone === 'edit')
  return isNamedByChip ? { chip: name, text: '' } : { chip: '', text: name }
}

/** Without the mark of a connected server's tools. */
export const plainToolName = (tool: string): string => tool.replace(/^mcp__/, '')
