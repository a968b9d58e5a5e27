import { create } from 'zustand'

export interface PreviewConsoleRow {
  id: number
  level: 'log' | 'warn' | 'error'
  text: string
  ts: number
}

const MOST_ROWS = 300
const MOST_CHARS = 500

const LEVELS = new Map<unknown, PreviewConsoleRow['level']>([
  ['error', 'error'],
  [3, 'error'],
  ['3', 'error'],
  ['warning', 'warn'],
  ['warn', 'warn'],
  [2, 'warn'],
  ['2', 'warn'],
])

/** A message as a row; nothing for one that says nothing. */
function consoleRow(id: number, level: unknown, text: unknown, ts: number): PreviewConsoleRow | null {
  if (typeof text !== 'string' || !text.trim()) return null
  return { id, level: LEVELS.get(level) ?? 'log', text: text.slice(0, MOST_CHARS), ts }
}

/** The console of one opening of the panel. A store of its own, so that a chatty page redraws nothing else. */
export function createConsole() {
  const useRows = create<readonly PreviewConsoleRow[]>(() => [])
  let lastId = 0
  return {
    useRows,
    add(level: unknown, text: unknown): void {
      const row = consoleRow(lastId + 1, level, text, Date.now())
      if (!row) return
      lastId = row.id
      useRows.setState((rows) => [...rows.slice(1 - MOST_ROWS), row], true)
    },
    clear: () => useRows.setState([], true),
  }
}
export type PreviewConsole = ReturnType<typeof createConsole>
