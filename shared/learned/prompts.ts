/** A text that the user has saved under a name, to use it again. */
export interface SavedPrompt {
  id: string
  name: string
  text: string
  createdAt: number
  updatedAt: number
}

export interface PromptSaved {
  ok: boolean
  item?: SavedPrompt
  warnings?: string[]
  /** How many old prompts had to make room. */
  dropped?: number
  error?: string
  persisted?: false
}
