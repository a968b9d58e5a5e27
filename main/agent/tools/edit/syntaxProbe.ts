import { tmpdir } from 'node:os'
import { extname } from 'node:path'
import { type ParserPlugin, parse } from '@babel/parser'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { pickPython } from '../../../services/shell/python.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { bracketBalance } from './brackets.ts'

/** At most one of the two is set. */
export interface ProbeResult {
  /** The text must not be saved. */
  error?: string
  /** It may be saved, but the model is told. */
  warn?: string
}

/**
 * Looks at a text that is about to be saved. Only a real parser's word stops the save, and only when the text that the
 * file holds now has passed: comments in JSON, old dialects and conflict markers are no fault of the edit.
 */
export async function syntaxProbe(path: string, text: string, before: string | null): Promise<ProbeResult> {
  const found = await probe(path, withoutMark(text))
  if (!found.error || !before?.trim()) return found
  return (await probe(path, withoutMark(before))).error ? {} : found
}

/** Parsers want the text without the byte-order mark. */
const withoutMark = (text: string): string => (text.startsWith('\uFEFF') ? text.slice(1) : text)

async function probe(path: string, text: string): Promise<ProbeResult> {
  const kind = extname(path).toLowerCase()
  if (kind === '.json') return probeJson(text)
  if (kind === '.py') return probePython(text)
  const language = SCRIPT_KINDS.get(kind)
  if (language) return probeScript(path, text, language)
  const unclosed = BRACE_KINDS.has(kind) ? bracketBalance(text, STYLE_KINDS.has(kind)) : 0
  if (unclosed === 0) return {}
  return {
    warn: `[syntax] ${unclosed} unclosed bracket(s) after this edit — if intentional (block spans calls) ignore, otherwise fix now.`,
  }
}

/** Other languages with braces. Some write comments and texts in ways of their own, hence only a warning. */
const BRACE_KINDS = new Set(
  '.css .scss .less .java .kt .swift .cs .go .rs .c .h .cpp .hpp .php .dart .vue .svelte'.split(' '),
)

const STYLE_KINDS = new Set(['.css', '.scss', '.less', '.vue', '.svelte'])

function probeJson(text: string): ProbeResult {
  try {
    JSON.parse(text)
    return {}
  } catch (error) {
    return { error: `JSON parse failed after this edit: ${messageOf(error)}. The file was NOT saved.` }
  }
}

const SCRIPT_KINDS = new Map<string, 'TypeScript' | 'JavaScript'>([
  ['.ts', 'TypeScript'],
  ['.tsx', 'TypeScript'],
  ...['.js', '.jsx', '.mjs', '.cjs'].map((kind) => [kind, 'JavaScript'] as const),
])

function probeScript(path: string, text: string, language: 'TypeScript' | 'JavaScript'): ProbeResult {
  try {
    parse(text, {
      sourceType: 'unambiguous',
      allowReturnOutsideFunction: true,
      allowAwaitOutsideFunction: true,
      allowUndeclaredExports: true,
      plugins: [
        'decorators-legacy',
        'decoratorAutoAccessors',
        'explicitResourceManagement',
        ...dialectOf(path, language),
      ],
    })
    return {}
  } catch (error) {
    // Anything else is a fault of the parser, such as too deep a nesting.
    if (!(error instanceof SyntaxError)) return {}
    return {
      error: `${language} syntax check failed after this edit (file NOT saved): ${error.message.slice(0, 600)}. Fix the syntax and retry.`,
    }
  }
}

function dialectOf(path: string, language: 'TypeScript' | 'JavaScript'): ParserPlugin[] {
  if (language === 'JavaScript') return ['jsx', 'flow']
  const typescript: ParserPlugin = ['typescript', { dts: /\.d\.ts$/i.test(path) }]
  return /x$/i.test(path) ? [typescript, 'jsx'] : [typescript]
}

/** Isolated, because a program given with `-c` would import modules from the folder it runs in. */
const PARSE_STDIN = [
  '-I',
  '-c',
  'import ast, sys; sys.tracebacklimit = 0; ast.parse(sys.stdin.buffer.read().decode("utf-8"))',
]

async function probePython(text: string): Promise<ProbeResult> {
  const python = await pickPython()
  if (python === null) return {}
  const run = await runProgram(python, PARSE_STDIN, { cwd: tmpdir(), timeoutMs: 10_000, input: text })
  if (run.code === 0 || run.ended === 'failed') return {}
  const detail = `Command failed: ${python} ${PARSE_STDIN.join(' ')}\n${run.stderr}`.slice(0, 600).trimEnd()
  return {
    error: `Python syntax check failed after this edit (file NOT saved): ${detail}. Fix the syntax in new_string and retry.`,
  }
}
