import { isRecord } from '../../../../shared/base/isRecord.ts'

/** A text that the user has saved for later. */
export interface Preset {
  id: string
  name: string
  text: string
  updatedAt: number
}

const PRESETS_MAX = 200

/** Those whose name or text holds the words, the newest first. Whatever is no preset is left out. */
export function filterPresets(found: unknown, words: string, limit = 40): Preset[] {
  const wanted = words.trim().toLowerCase()
  return (Array.isArray(found) ? found : [])
    .flatMap(presetOf)
    .filter(({ name, text }) => `${name}\n${text}`.toLowerCase().includes(wanted))
    .sort((a, b) => b.updatedAt - a.updatedAt)
    .slice(0, Math.min(PRESETS_MAX, Math.max(0, limit)))
}

function presetOf(value: unknown): Preset[] {
  if (!isRecord(value)) return []
  const { id, name, text, updatedAt } = value
  if (typeof id !== 'string' || typeof name !== 'string' || typeof text !== 'string') return []
  return [{ id, name, text, updatedAt: Number(updatedAt) || 0 }]
}
