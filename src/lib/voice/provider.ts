import type { AppSettings } from '../../../shared/settings/settings.ts'

/** They take the browser's own compressed format. */
const COMPRESSED = new Set(['openai', 'groq', 'openrouter', 'moonshot', 'mistral', 'qwen'])
const NONE_CHOSEN = new Set(['', 'auto', 'off'])

/** Whether whoever makes a text of the sound does: the provider chosen for that, else the one of the model. */
export function takesCompressed({ voice, model }: Pick<AppSettings, 'voice' | 'model'>): boolean {
  const chosen = voice?.asrProvider?.trim() ?? ''
  return COMPRESSED.has(NONE_CHOSEN.has(chosen) ? model.provider : chosen)
}
