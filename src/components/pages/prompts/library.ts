import type { SavedPrompt } from '../../../../shared/learned/prompts.ts'
import type { Translate } from '../../../i18n/translator.ts'
import { ask, bridgeProbe } from '../../../store/bridge.ts'

/** So many prompts fit into the library. One more pushes the oldest out. */
const LIBRARY_SIZE = 200

/** Under which the page keeps what is typed. */
export const EDITOR = 'prompt'

export interface PromptDraft {
  name: string
  text: string
}

/** What the editor begins with. */
export const draftOf = (edited: SavedPrompt | undefined): PromptDraft => ({
  name: edited?.name ?? '',
  text: edited?.text ?? '',
})

interface Saved {
  item?: SavedPrompt | undefined
  /** Why it is not saved; empty for a reason that nobody has told. */
  error?: string
  /** Saved under its new name, and still there under the old one. */
  isOldLeft?: boolean
}

/** Saves a new prompt, or the edited one, perhaps under another name: the library knows a prompt by its name. */
export async function saveDraft(
  { name, text }: PromptDraft,
  edited: SavedPrompt | undefined,
  prompts: readonly SavedPrompt[],
): Promise<Saved> {
  const isNamed = (prompt: SavedPrompt) => prompt.name.toLowerCase() === name.toLowerCase()
  const renamed = edited && !isNamed(edited) ? edited : undefined
  // In a full library, the new name would cost a prompt that has nothing to do with it.
  const isFull = prompts.length >= LIBRARY_SIZE && !prompts.some(isNamed)
  if (renamed && isFull) return replace(renamed, { name, text })

  const saved = await save({ name, text })
  if (saved.error !== undefined || !renamed) return saved
  return { ...saved, isOldLeft: !(await isDeleted(renamed.id)) }
}

async function replace(old: SavedPrompt, draft: PromptDraft): Promise<Saved> {
  if (!(await isDeleted(old.id))) return { error: '' }
  try {
    const saved = await save(draft)
    if (saved.error !== undefined) await save(old)
    return saved
  } catch (error) {
    await save(old)
    throw error
  }
}

async function save({ name, text }: PromptDraft): Promise<Saved> {
  const { ok, item, error = '' } = await ask('promptsSave', name, text)
  return ok ? { item } : { error }
}

async function isDeleted(id: string): Promise<boolean> {
  const answer = await bridgeProbe('promptsDelete', id)
  return answer.called && answer.value?.ok === true
}

const SAVE_ERRORS = new Map([
  ['name_required', 'prompts.nameRequired'],
  ['text_required', 'prompts.textRequired'],
  ['storage_failed', 'prompts.storageFailed'],
])

/** Why a prompt could not be saved. A reason that has no text of its own stands as it came. */
export function promptSaveError(code: string | undefined, t: Translate): string {
  const known = SAVE_ERRORS.get(code ?? '')
  return known ? t(known) : [t('prompts.saveFailed'), code].filter(Boolean).join(': ')
}
