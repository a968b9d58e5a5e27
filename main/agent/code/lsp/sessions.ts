import { basename, extname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { perSession } from '../../../services/perSession.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { LspUnavailableError, lspUnavailableMessage, serverEnv, serverProgram } from './available.ts'
import { LspClient } from './client.ts'
import { maybeInstall } from './install.ts'
import { detectRoot } from './projectRoot.ts'
import { heuristicSentence, type ServerSpec, type ServerStart, specForFile } from './servers.ts'

const IDLE_TTL_MS = 600_000
const MAX_SESSIONS = 4
const PRUNE_EVERY_MS = 60_000

/** A server at work on one project. */
export interface LspSession {
  client: LspClient
  spec: ServerSpec
  start: ServerStart
  workspace: string
  /** What the server can do, in its own words. */
  capabilities: Record<string, unknown>
  /** The documents that it was sent, by path. */
  opened: Map<string, { version: number; text: string }>
  /** The last update of the code index that it knows of; 0 for none. */
  seen: number
  startedAt: number
  /** When it was last handed out. */
  lastUsed: number
  /** Questions that it is answering. */
  busy: number
}

const sessions = new Map<string, LspSession>()
/** Whoever asks while a server starts waits for the same one. */
const starting = new Map<string, Promise<LspSession>>()
let pruning: NodeJS.Timeout | null = null

/** The server for a file, started when there is none. Fails with `LspUnavailableError` when there can be none. */
export async function ensureSession(file: string, ctx: ToolContext): Promise<LspSession> {
  const { workspace } = ctx
  const spec = specForFile(file)
  if (!spec) {
    const ext = extname(file) || 'this file extension'
    throw new LspUnavailableError(`no real language server is configured for ${ext}. ${heuristicSentence()}`)
  }
  const start = findServer(spec, workspace)
  reapIdle()
  const root = detectRoot(file, workspace, spec.rootFiles)
  const key = [resolve(workspace), spec.lang, root].join('|')
  const running = sessions.get(key)
  if (running) return handOut(running)
  if (start.runsProject) await askToStart(spec, start, root, ctx)

  const begun = starting.get(key) ?? startSession(spec, root, ctx).finally(() => starting.delete(key))
  starting.set(key, begun)
  const session = await begun
  sessions.set(key, session)
  pruning ??= setInterval(reapIdle, PRUNE_EVERY_MS).unref()
  return handOut(session)
}

function handOut(session: LspSession): LspSession {
  session.lastUsed = Date.now()
  return session
}

/** Ends the servers that have not been asked for long, and of too many those that were last asked the longest ago. */
function reapIdle(): void {
  const oldest = [...sessions].sort(([, a], [, b]) => a.lastUsed - b.lastUsed)
  const endThose = (isOver: (session: LspSession) => boolean) => {
    for (const [key, session] of oldest) {
      if (session.client.alive && (session.busy > 0 || !isOver(session))) continue
      session.client.kill()
      sessions.delete(key)
    }
  }
  endThose(({ lastUsed }) => Date.now() - lastUsed > IDLE_TTL_MS)
  endThose(() => sessions.size > MAX_SESSIONS)
  if (sessions.size > 0 || !pruning) return
  clearInterval(pruning)
  pruning = null
}

function findServer(spec: ServerSpec, workspace: string): ServerStart {
  const program = serverProgram(spec.command, workspace)
  if (program === null)
    throw new LspUnavailableError(lspUnavailableMessage(spec, 'binary not found on PATH', 'not-installed'))
  if (spec.start) return spec.start(program)
  return { program, args: spec.args, ...(spec.runsProject && { runsProject: true }) }
}

/** Starts it, if need be a second time after it was installed anew. */
async function startSession(spec: ServerSpec, root: string, ctx: ToolContext): Promise<LspSession> {
  const first = await tryStart(spec, root, ctx.workspace)
  if (!('cause' in first)) return first
  const reason = [first.cause, first.lastWords].filter(Boolean).join(' — ')
  const second = (await maybeInstall(spec, ctx, reason)) ? await tryStart(spec, root, ctx.workspace) : first
  if ('cause' in second) throw new LspUnavailableError(lspUnavailableMessage(spec, second.cause))
  return second
}

async function tryStart(
  spec: ServerSpec,
  root: string,
  workspace: string,
): Promise<LspSession | { cause: string; lastWords: string }> {
  const start = findServer(spec, workspace)
  const client = new LspClient(start, root, serverEnv(workspace))
  const rootUri = pathToFileURL(root).href
  const startedAt = Date.now()
  try {
    const capabilities = await client.initialize({
      processId: process.pid,
      rootUri,
      capabilities: {
        textDocument: {
          publishDiagnostics: { relatedInformation: true },
          // As plain text, TypeScript 7 puts no break between a type and its description.
          hover: { contentFormat: ['markdown', 'plaintext'] },
        },
        workspace: { workspaceFolders: true },
      },
      workspaceFolders: [{ uri: rootUri, name: basename(root) }],
      ...(start.options && { initializationOptions: start.options }),
    })
    return {
      client,
      spec,
      start,
      workspace,
      capabilities,
      opened: new Map(),
      seen: 0,
      startedAt,
      lastUsed: 0,
      busy: 0,
    }
  } catch (error) {
    client.kill()
    return { cause: messageOf(error), lastWords: await client.lastWords() }
  }
}

/** What each conversation has said to servers that may run code of a project. */
const answers = perSession<Map<string, Promise<boolean>>>()

async function askToStart(
  spec: ServerSpec,
  start: ServerStart,
  root: string,
  ctx: ToolContext,
): Promise<void> {
  const given = answers.get(ctx.sessionId) ?? new Map<string, Promise<boolean>>()
  answers.set(ctx.sessionId, given)
  const project = `${spec.lang}|${root}`
  if (!ctx.denyHint) {
    const answer = given.get(project) ?? requestStart(spec, start, root, ctx)
    given.set(project, answer)
    if (await answer) return
    // Who has stopped the run has said nothing about the server.
    if (ctx.signal.aborted) given.delete(project)
  }
  throw new LspUnavailableError(
    `language server ${spec.command} was not started: it may run code of this project, and that was not allowed. ${heuristicSentence()}`,
  )
}

async function requestStart(
  { lang }: ServerSpec,
  { program, args }: ServerStart,
  root: string,
  ctx: ToolContext,
): Promise<boolean> {
  const command = [program, ...args].join(' ')
  try {
    return await ctx.approve({
      kind: 'command',
      title: `Start language server: ${lang}`,
      detail: [command, root, 'It may run code of this project (build scripts, plugins).'].join('\n'),
      payload: { command, cwd: root },
    })
  } catch {
    return false
  }
}
