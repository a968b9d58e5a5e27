import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { isProviderId, type ModelConfig } from '../../../shared/models/providers.ts'
import type { StartErrorCode } from '../../../shared/run/failures.ts'
import { isPrompt } from '../../../shared/run/rows.ts'
import type { AgentRunParams } from '../../../shared/run/run.ts'
import { PERMISSION_MODES, TASK_MODES } from '../../../shared/run/vocabulary.ts'
import type { ChatMessage } from '../../../shared/session.ts'

export type RepairedParams = { ok: true; params: AgentRunParams } | { ok: false; code: StartErrorCode }

/** What the program itself knows, where the page has not said it. */
export interface Known {
  model?: ModelConfig
  /** The conversation of a session as it was saved. */
  savedMessages?(sessionId: string): Promise<readonly ChatMessage[]>
}

/**
 * Makes a run of whatever the page has sent, as far as that says what to run. Keys and addresses never come from the
 * page: it knows them by their masks alone.
 */
export async function normalizeRunParams(request: unknown, known: Known = {}): Promise<RepairedParams> {
  if (request === undefined || request === null) return refuse('NO_PARAMS')
  if (!isRecord(request)) return refuse('BAD_SHAPE')
  const model = normalizeModel(request.model, known.model)
  if (!model) return refuse('NO_MODEL')

  const sessionId = trimmedText(request.sessionId)
  const task = request.task === 'compact' || request.task === 'init' ? request.task : 'chat'
  const messages = normalizeMessages(request.messages)
  if (task === 'chat' && !messages.some(isAsked)) {
    const given = [request.text, request.prompt, request.message].map(trimmedText).find(Boolean)
    const text = given ?? lastRealUserText((await known.savedMessages?.(sessionId)) ?? [])
    if (!text) return refuse('NO_USER_MESSAGE')
    messages.push(userMessage(text))
  }
  const taskMode = TASK_MODES.find((mode) => mode === request.taskMode)
  const memory = trimmedText(request.memory)
  return {
    ok: true,
    params: {
      task,
      sessionId,
      messages,
      model,
      workspace: trimmedText(request.workspace),
      mode: PERMISSION_MODES.find((mode) => mode === request.mode) ?? 'default',
      ...(taskMode && { taskMode }),
      ...(memory && { memory }),
      ...(Array.isArray(request.mcpServers) && { mcpServers: request.mcpServers as MCPServerConfig[] }),
    },
  }
}

const refuse = (code: StartErrorCode): RepairedParams => ({ ok: false, code })

const isAsked = ({ role, content }: ChatMessage): boolean => role === 'user' && content.trim() !== ''

const ROLES: ReadonlySet<unknown> = new Set(['user', 'assistant', 'tool'])

function normalizeMessages(rows: unknown): ChatMessage[] {
  if (!Array.isArray(rows)) return []
  return rows
    .filter((row) => isRecord(row) && ROLES.has(row.role) && typeof row.content === 'string')
    .map((row: ChatMessage) => ({ ...row, streaming: false }))
}

/** What the user typed last. What was sent into a run must not be asked again. */
const lastRealUserText = (rows: readonly ChatMessage[]): string =>
  trimmedText(rows.findLast((row) => isAsked(row) && isPrompt(row))?.content)

const userMessage = (content: string): ChatMessage => ({
  id: `usr:repair:${Date.now()}`,
  role: 'user',
  from: 'user',
  kind: 'text',
  content,
  timestamp: Date.now(),
})

/** A record, or a text such as "openai/gpt-4o". What is missing comes from the user's own choice. */
function normalizeModel(raw: unknown, fallback: ModelConfig | undefined): ModelConfig | null {
  const given = isRecord(raw) ? raw : splitModel(trimmedText(raw))
  const usual = fallback && trimmedText(fallback.model) ? fallback : null
  const model = trimmedText(given.model)
  if (!model) return usual && { ...usual }

  const provider = trimmedText(given.provider) || trimmedText(fallback?.provider)
  if (!isProviderId(provider)) {
    // Nobody is known to serve it: the user's own choice takes its place, or else it may run on a server of theirs.
    return usual && isProviderId(usual.provider)
      ? { ...usual }
      : { provider: 'custom', model, ...tuningOf(given) }
  }
  return { provider, model, ...tuningOf(given) }
}

function splitModel(text: string): Record<string, unknown> {
  const slash = text.indexOf('/')
  return slash > 0 ? { provider: text.slice(0, slash), model: text.slice(slash + 1) } : { model: text }
}

function tuningOf({ maxTokens, temperature, reasoning }: Record<string, unknown>): Partial<ModelConfig> {
  return {
    ...(typeof maxTokens === 'number' && { maxTokens }),
    ...(typeof temperature === 'number' && { temperature }),
    ...(reasoning ? { reasoning: reasoning as NonNullable<ModelConfig['reasoning']> } : {}),
  }
}
