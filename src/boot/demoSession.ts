/*
 * Builds the conversation that the demo screens put into the store. The rows hold only what
 * differs between messages; demoSession adds an id, a time and the assistant's role, and counts
 * all times back from the `now` it is given. Usage and totals are written out, not summed from the
 * rows.
 */
import type { ChatMessage, SessionRecord } from '../../shared/session.ts'

/** The prepared project that the demo screens show. Whoever takes the pictures puts it there. */
export const DEMO_WORKSPACE = '/tmp/varova-demo-workspace'

const MODEL = 'claude-sonnet-5.5'
const MINUTE = 60_000

/**
 * Only the content is required. demoSession spreads the row last, so what a row states wins over
 * the defaults, as the role of the user's row does.
 */
type Row = Pick<ChatMessage, 'content'> & Partial<ChatMessage>

/**
 * The result that follows has to repeat this toolCallId, which is what ties the two rows together.
 */
const call = (toolCallId: string, tool: string): Row => ({
  kind: 'tool_call',
  toolName: tool,
  toolCallId,
  content: JSON.stringify({ tool, path: 'src/signup.ts' }),
})

const result = (toolCallId: string, toolName: string, content: string): Row => ({
  kind: 'tool_result',
  toolName,
  toolCallId,
  resultOk: true,
  content,
})

/**
 * The order counts: the position gives the id and the time, 9 seconds apart. The first of the
 * seven lies 591 seconds before `now`, the last 537.
 */
const ROWS: readonly Row[] = [
  {
    role: 'user',
    images: [],
    content: 'Add input validation to the signup form and write unit tests for it.',
  },
  {
    model: MODEL,
    usage: { inputTokens: 4120, outputTokens: 210, costUsd: 0.021 },
    content: "I'll start by reading the current signup code, then add the validation rules.",
  },
  call('tc1', 'read_file'),
  result('tc1', 'read_file', 'src/signup.ts (28 lines)'),
  call('tc2', 'write_file'),
  result('tc2', 'write_file', 'src/signup.ts written (+12 −3)'),
  {
    model: MODEL,
    usage: { inputTokens: 8620, outputTokens: 1150, costUsd: 0.098 },
    content: `Done. \`validateSignup\` now rejects empty fields, malformed emails and short passwords.

Next I'll add the vitest suite — running it after that to confirm everything passes.`,
  },
]

/**
 * 14,200 and 2350 make the 16,550 of totalTokens below, and the cost is repeated there as well:
 * change them together.
 */
export const DEMO_USAGE = { inputTokens: 14_200, outputTokens: 2350, costUsd: 0.143 }

/** A conversation that has been going on for a quarter of an hour. */
export const demoSession = (now: number): SessionRecord => ({
  id: 'demo-session',
  title: 'Add signup validation',
  createdAt: now - 15 * MINUTE,
  updatedAt: now,
  workspace: DEMO_WORKSPACE,
  model: MODEL,
  messageCount: ROWS.length,
  totalTokens: 16_550,
  totalCostUsd: 0.143,
  messages: ROWS.map((row, at) => ({
    id: String(at + 1),
    role: 'assistant',
    timestamp: now - 10 * MINUTE + (at + 1) * 9000,
    ...row,
  })),
  todos: [
    { id: 't1', content: 'Read the signup form code', status: 'completed' },
    { id: 't2', content: 'Add validation rules to signup.ts', status: 'completed' },
    { id: 't3', content: 'Write vitest unit tests', status: 'in_progress' },
  ],
})
