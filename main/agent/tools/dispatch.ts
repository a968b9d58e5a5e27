import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { ToolDef } from '../../../shared/tools/types.ts'
import { mcpTool } from '../mcp/callTool.ts'
import { splitMcpName } from '../mcp/names.ts'
import { findMcpDefByRawName, mcpDisconnectedError } from '../mcp/toolDefs.ts'
import { fail, type ToolArgs, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'
import { errLine } from '../toolkit/failures.ts'
import { getToolDefs } from './definitions.ts'
import { EXECUTORS } from './executors.ts'
import { repairToolArgsJson } from './repairJson.ts'
import { invalidArgsMessage, validateToolArgs } from './validate.ts'

/**
 * Runs one call of the model. It never throws, and the answer is never blank: a provider rejects a
 * conversation in which a call stays without a result.
 */
export async function executeTool(name: string, argsText: string, ctx: ToolContext): Promise<ToolOutcome> {
  try {
    const outcome = await dispatch(name, argsText, ctx)
    return outcome.output.trim() === '' ? { ...outcome, output: emptyResult(name) } : outcome
  } catch (error) {
    const outcome = fail(explainToolCrash(name, error))
    return isGuarded(messageOf(error)) ? { ...outcome, refused: true } : outcome
  }
}

/** Names that models use for a tool of another name. They are not offered. */
const TOOL_ALIASES = new Map([['http_download', 'web_download']])

/** Not offered either, but other tools' texts send the model to it. It takes any arguments. */
const UNLISTED_TOOL = 'preview_open'

/** These take what models loosely write, such as a list of lines as the text, and say themselves what is wrong. */
const LOOSE_TOOLS = new Set(['make_document', 'pdf_make', 'docx_make', 'xlsx_make', 'pptx_make'])

async function dispatch(name: string, argsText: string, ctx: ToolContext): Promise<ToolOutcome> {
  const canonical = TOOL_ALIASES.get(name) ?? name
  // The profile only decides what a model is shown: every tool can be called by its name.
  const defs = getToolDefs(ctx.mcpServers)
  const def = defs.find((each) => each.name === canonical) ?? findMcpDefByRawName(canonical, ctx.mcpServers)
  if (!def && canonical !== UNLISTED_TOOL) return fail(unknownTool(name, defs))

  const args = parseArgs(argsText)
  if (!args) return fail(invalidArgsMessage(name, argsText))
  const violation = LOOSE_TOOLS.has(canonical) ? null : validateToolArgs(canonical, def, args)
  if (violation !== null) return fail(violation)

  if (def?.kind === 'mcp') return mcpTool(def, args, ctx)
  const execute = EXECUTORS[canonical]
  return execute ? execute(args, ctx) : fail(`Unknown tool: ${name}`)
}

function parseArgs(text: string): ToolArgs | null {
  const raw = text || '{}'
  return parseRecord(raw) ?? parseRecord(repairToolArgsJson(raw))
}

function unknownTool(name: string, defs: readonly ToolDef[]): string {
  if (name.startsWith('mcp__')) return mcpDisconnectedError(splitMcpName(name)?.server ?? name)
  const names = defs.map((def) => def.name)
  const twin = names.find((each) => each.toLowerCase() === name.toLowerCase())
  if (twin)
    return `Unknown tool: ${name}. Tool names are case-sensitive — did you mean "${twin}"? Re-emit the call with tool name "${twin}".`
  const closest = closestToolName(name, names)
  if (closest)
    return `Unknown tool: ${name}. Did you mean "${closest}"? Re-emit the call with tool name "${closest}" and valid JSON arguments.`
  return `Unknown tool: ${name}. Use a tool name EXACTLY as listed in your tools section (e.g. ${names.slice(0, 8).join(', ')}…).`
}

/** The first name that differs by one letter: another one, one more or one less. */
function closestToolName(name: string, candidates: readonly string[]): string | undefined {
  const called = name.toLowerCase()
  return candidates.find((candidate) => isOneEditAway(called, candidate.toLowerCase()))
}

function isOneEditAway(a: string, b: string): boolean {
  if (a === b) return true
  const [short, long] = a.length <= b.length ? [a, b] : [b, a]
  if (long.length - short.length > 1) return false
  let same = 0
  while (same < short.length && short[same] === long[same]) same++
  return short.slice(short.length === long.length ? same + 1 : same) === long.slice(same + 1)
}

function emptyResult(name: string): string {
  return `${name} returned no output. The call completed but produced an empty result — narrow the arguments (tool_help {query:"${name}"}) and retry.`
}

/** How the runtime words it when a value isn't what the code took it for. */
const WRONG_SHAPE = /\b(?:is not a function|of undefined|of null)\b|not iterable/i

/** The command was not run, and must not be counted among those that were. */
const isGuarded = (detail: string): boolean => detail.startsWith('BLOCKED_DANGEROUS_COMMAND')

/** What a thrown error means to the model, and what it should do next. */
function explainToolCrash(name: string, error: unknown): string {
  const detail = messageOf(error)
  const line = errLine(error)
  const thrown = error instanceof Error ? error.name : ''
  if (thrown === 'AbortError') return `${name} was stopped before it had a result.`
  if (detail.startsWith('PathEscapesWorkspace:'))
    return `${line}\nFix: use a path INSIDE the workspace (relative paths resolve against it), or enable fullAccess mode if you truly need to write elsewhere.`
  if (isGuarded(detail))
    return `${line}\nFix: this command is refused by the VAVEDI safety guard — ask the user for permission and choose a safe alternative; the guard cannot be bypassed by an approval.`
  // Its message says what to do.
  if (/^(?:COMMAND_TOO_LONG|PLACE_CHANGED)/.test(detail)) return line
  if (detail.includes('Blocked by project policy'))
    return `${line}\nFix: edit .varova/policy.json in the workspace to allow this command, or run a command that is not denied by the project policy.`
  if (thrown === 'TypeError' || thrown === 'RangeError' || WRONG_SHAPE.test(line))
    return `Tool "${name}" received arguments of the wrong shape: ${line}\nFix: re-emit the call with the exact schema (tool_help {query:"${name}"}) — array fields must be JSON arrays, object fields JSON objects, and string fields JSON strings, not numbers.`
  return [
    `Tool "${name}" could not complete: ${line}`,
    'What failed: the executor threw before returning a result — usually a blocked/dangerous command, an argument that does not match the tool schema, or a missing file/binary.',
    `Fix: correct the arguments (tool_help {query:"${name}"} shows the schema) and retry; if this is a blocked command, ask the user for permission or choose a safe alternative.`,
  ].join('\n')
}
