import { cleanLine, stripAnsi } from './text.ts'

/** What an agent and its subagent tell each other when one hands over to the other. */
export interface HandoffCard {
  role: string
  status: string
  summary: string
  id: string
  label: string
  files: string[]
  verified: string[]
  unverified: string[]
  tests: string
  prompt: string
}

/** The lines of a card, in their order. */
const HANDOFF_KEYS = [
  'role',
  'status',
  'summary',
  'id',
  'label',
  'files',
  'verified',
  'unverified',
  'tests',
  'prompt',
] as const satisfies (keyof HandoffCard)[]

/** A field may speak of the last mark: only at the beginning of a line does it end the card. */
const CARD = /=== HANDOFF v1 ===(.*?)^ *=== END HANDOFF ===/ms
const NONE = '(none)'
const MAX_ITEM = 160

export function formatAgentHandoff(card: Partial<HandoffCard>): string {
  const lines: Record<keyof HandoffCard, string> = {
    role: cleanLine(card.role, 80) || 'unknown',
    status: cleanLine(card.status, 40) || 'unknown',
    summary: cleanLine(card.summary, 600),
    id: cleanLine(card.id, 80),
    label: cleanLine(card.label, 120),
    files: listLine(card.files, 40),
    verified: listLine(card.verified, 20),
    unverified: listLine(card.unverified, 20),
    tests: cleanLine(card.tests, 300),
    prompt: cleanLine(card.prompt, 600),
  }
  const fields = HANDOFF_KEYS.map((key) => `${key}: ${lines[key] || NONE}`)
  return ['=== HANDOFF v1 ===', ...fields, '=== END HANDOFF ==='].join('\n')
}

function listLine(items: readonly string[] = [], limit: number): string {
  const lines = items.map((item) => cleanLine(item, MAX_ITEM)).filter(Boolean)
  return [...new Set(lines)].slice(0, limit).join(', ')
}

/** The first card in a text; null without one that says who hands over, and how it went. */
export function parseAgentHandoff(text: string): HandoffCard | null {
  const fields = new Map<string, string>()
  for (const [, key = '', value = ''] of (CARD.exec(stripAnsi(text))?.[1] ?? '').matchAll(
    /^([a-z]+):(.*)$/gm,
  )) {
    fields.set(key, value.trim() === NONE ? '' : value)
  }
  const line = (key: keyof HandoffCard, limit = 600) => cleanLine(fields.get(key), limit)
  const list = (key: keyof HandoffCard) =>
    (fields.get(key) ?? '')
      .split(',')
      .map((item) => cleanLine(item, MAX_ITEM))
      .filter(Boolean)
  const card = {
    role: line('role', 80),
    status: line('status', 40),
    summary: line('summary'),
    id: line('id'),
    label: line('label'),
    files: list('files'),
    verified: list('verified'),
    unverified: list('unverified'),
    tests: line('tests'),
    prompt: line('prompt'),
  }
  return card.role && card.status ? card : null
}
