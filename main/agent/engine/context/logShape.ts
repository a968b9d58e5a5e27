import { stashResult } from './recallVault.ts'

const MAX_CHARS = 4_000
const HEAD_LINES = 12
const TAIL_LINES = 22
/** Of the beginning, and of the end: a log may be one single line. */
const MAX_END_CHARS = 4_000

const ERROR =
  /error|Error|ERROR|FAIL|failed|fatal|FATAL|exception|Exception|✗|×|cannot find|Cannot find|not found|No such/
const WARNING = /warning|Warning|WARN|deprecated|Deprecated/

/** The line of ours that stands where a log was too long to be kept. It speaks of errors, and is none. */
const CUT_MARK = '… [output truncated'

/** What a model needs of a long log: how it ended, what went wrong, its beginning and its end. The vault has it whole. */
export function shapeLogOutput(sessionId: string, tool: string, output: string, exitCode: number): string {
  if (output.length <= MAX_CHARS) return output
  const handle = stashResult(sessionId, `shaped_${Date.now().toString(36)}`, { tool, content: output })
  const lines = output.split('\n')
  const { errors, warnings } = complaints(lines)
  return [
    `[shaped log — ${output.length} chars → summary; FULL original retrievable via recall_result id="${handle}"]`,
    exitCode === 0 ? 'exit code: 0' : `EXIT CODE: ${exitCode} (FAILED)`,
    ...group('ERRORS', errors),
    ...group('warnings', warnings),
    `--- head ---\n${lines.slice(0, HEAD_LINES).join('\n').slice(0, MAX_END_CHARS)}`,
    `--- tail ---\n${lines.slice(-TAIL_LINES).join('\n').slice(-MAX_END_CHARS)}`,
  ].join('\n')
}

function complaints(lines: readonly string[]): { errors: string[]; warnings: string[] } {
  const errors: string[] = []
  const warnings: string[] = []
  for (const line of new Set(lines.map((each) => each.trim()))) {
    if (line.startsWith(CUT_MARK)) continue
    if (ERROR.test(line) && errors.length < 24) errors.push(line.slice(0, 200))
    else if (WARNING.test(line) && warnings.length < 10) warnings.push(line.slice(0, 160))
  }
  return { errors, warnings }
}

const group = (title: string, lines: readonly string[]): string[] =>
  lines.length > 0 ? [`${title} (${lines.length}):`, ...lines.map((line) => `  ${line}`)] : []
