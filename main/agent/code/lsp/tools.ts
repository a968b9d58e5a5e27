/*
 * Turns tool calls into questions to a language server and its answers into text. `run` checks the
 * arguments and the path, `askServer` gets a session and opens the document in it, and then the
 * row of `TOOLS` puts its question, mostly through `askAt`. If no server can be had, the row's
 * fallback or advice takes its place; other errors are reported as they are. Each call is raced
 * against the stop signal of its run.
 */
import { once } from 'node:events'
import { realpath } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { isInside } from '../../../services/files/roots.ts'
import { asString, asWholeNumber } from '../../toolkit/args.ts'
import {
  fail,
  ok,
  type ToolArgs,
  type ToolContext,
  type ToolExecutor,
  type ToolOutcome,
} from '../../toolkit/context.ts'
import { lspAssisted } from '../../toolkit/failures.ts'
import { isInsideWorkspace, realWorkspace, resolveInWorkspace } from '../../toolkit/paths.ts'
import { LspUnavailableError } from './available.ts'
import { diagnose } from './diagnostics.ts'
import { openDoc, openUsers } from './documents.ts'
import { heuristicDefinition, heuristicReferences } from './fallback.ts'
import { formatCompletion, formatHover, formatLocations, formatRefs, formatRename } from './results.ts'
import { HEURISTIC_FALLBACKS, HEURISTIC_LABEL } from './servers.ts'
import { ensureSession, type LspSession } from './sessions.ts'

/** What a tool is asked about. Line and character count from 1. */
export interface Place {
  file: string
  line: number
  character: number
}

interface LspTool {
  /** Arguments that it can't do without, beside the place. */
  needs?: string
  /** It asks about a whole file. */
  wholeFile?: true
  ask(session: LspSession, place: Place, args: ToolArgs): Promise<string>
  /** Where no server can answer: an answer from the symbols, */
  fallback?(place: Place, args: ToolArgs, ctx: ToolContext): Promise<string>
  /** or what to do instead. */
  advice?: string
}

const TOOLS: Record<string, LspTool> = {
  lsp_definition: {
    ask: async (session, place) => formatLocations(await askAt(session, 'definition', place)),
    fallback: heuristicDefinition,
  },
  lsp_references: {
    async ask(session, place, args) {
      await openUsers(session, place)
      // Only a literal false leaves the declaration out; a missing argument includes it.
      const context = { includeDeclaration: args.include_declaration !== false }
      return formatRefs(await askAt(session, 'references', place, { context }))
    },
    fallback: heuristicReferences,
  },
  lsp_hover: {
    ask: async (session, place) => formatHover(await askAt(session, 'hover', place)),
  },
  lsp_diagnostics: {
    wholeFile: true,
    ask: (session, { file }) => diagnose(session, file),
  },
  lsp_rename: {
    needs: 'new_name',
    async ask(session, place, args) {
      await openUsers(session, place)
      const newName = asString(args.new_name).trim()
      return formatRename(await askAt(session, 'rename', place, { newName }))
    },
    advice: `Refusing to guess rename edits: without a language server there is no reliable workspace-wide rename. Inspect with ${HEURISTIC_FALLBACKS} and apply edits manually.`,
  },
  lsp_completion: {
    async ask(session, place, args) {
      const limit = asWholeNumber(args.limit, 30, 1, 100)
      return formatCompletion(await askAt(session, 'completion', place), limit)
    },
  },
}

export const lspTools: Record<string, ToolExecutor> = Object.fromEntries(
  Object.entries(TOOLS).map(([name, tool]) => [
    name,
    (args, ctx) => lspAssisted(name, untilStopped(run(name, tool, args, ctx), ctx.signal)),
  ]),
)

const askAt = ({ client }: LspSession, what: string, { file, line, character }: Place, more: object = {}) =>
  client.request(`textDocument/${what}`, {
    textDocument: { uri: pathToFileURL(file).href },
    position: { line: line - 1, character: character - 1 },
    ...more,
  })

async function run(name: string, tool: LspTool, args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const { needs, wholeFile } = tool
  // Checked before a server is started. A name of nothing but spaces counts as missing.
  if (needs && !asString(args[needs]).trim()) return fail(`Missing required parameter: ${needs}`)
  const file = resolveInWorkspace(args.path, ctx)
  if (!file) return fail('Missing required parameter: path')
  // Zero stands for a missing value, which works because real places begin at 1.
  const [line = 0, character = 0] = [args.line, args.character].map((value) =>
    asWholeNumber(value, 0, 0, Number.MAX_SAFE_INTEGER),
  )
  if (!wholeFile && !(line && character))
    return fail('Missing required parameters: line, character (1-based).')
  const place = { file, line, character }
  try {
    // The path as written is checked first, then the one with links resolved, since a link inside
    // can lead outside. Both sides are resolved, because the workspace may itself be reached
    // through a link. For a missing file `realpath` throws, and the catch below reports it.
    if (!isInsideWorkspace(file, ctx) || !isInside(await realWorkspace(ctx), await realpath(file)))
      return fail(
        `${name}: path is outside the workspace: ${args.path}. Only files inside ${ctx.workspace} can be inspected.`,
      )
    return ok(await askServer(tool, place, args, ctx))
  } catch (error) {
    const reason = `${name}: ${messageOf(error)}`
    // A timeout or an error from a running server stops here: the symbols stand in for a server
    // that can't be had, not for one that failed.
    if (!(error instanceof LspUnavailableError)) return fail(reason)
    if (tool.fallback) return answerFromSymbols(reason, tool.fallback(place, args, ctx))
    return fail([reason, tool.advice].filter(Boolean).join('\n'))
  }
}

async function askServer(tool: LspTool, place: Place, args: ToolArgs, ctx: ToolContext): Promise<string> {
  const session = await ensureSession(place.file, ctx)
  // Keeps `reapIdle` from ending a living server in the middle of an answer. Without the `finally`
  // below, one failed question would keep the session busy for good.
  session.busy += 1
  try {
    // Must come before the question, which names the document by its URI alone.
    await openDoc(session, place.file)
    return await tool.ask(session, place, args)
  } finally {
    session.busy -= 1
  }
}

async function answerFromSymbols(reason: string, pending: Promise<string>): Promise<ToolOutcome> {
  try {
    return ok(`${reason}\n${HEURISTIC_LABEL} ${await pending}`)
  } catch (error) {
    // The first reason is kept, so that a failing fallback does not hide why there was no server.
    return fail(`${reason}\n${HEURISTIC_LABEL} unavailable: ${messageOf(error)}`)
  }
}

/** Whoever stops a run does not wait for a server. What has begun goes on, for whoever asks next. */
async function untilStopped<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  // A signal that was aborted already sends no further event, so the wait below would not notice
  // it.
  signal.throwIfAborted()
  const settled = new AbortController()
  const stopped = once(signal, 'abort', { signal: settled.signal }).then(() => {
    throw new Error('Aborted')
  })
  try {
    return await Promise.race([work, stopped])
  } finally {
    // Takes the listener off the signal, which other calls of the run share. `stopped` then
    // rejects as well, but the race has already taken charge of that rejection and its result no
    // longer changes.
    settled.abort()
  }
}
