import { makeTranslator } from '../../i18n/translator.ts'
import { resolveModelQuery } from '../../lib/providers.ts'
import type { Slice } from '../appStore.ts'

export interface ModelActions {
  /** Chooses the model that a typed name means. Without a name, the picker opens. */
  switchModel(query: string): void
  /** How hard the model in use shall think. Null leaves it to the provider. */
  setReasoning(level: string | null): void
}

export const modelSlice: Slice<ModelActions> = (set, get) => ({
  setReasoning(level) {
    const { reasoning: _, ...model } = get().settings.model
    get().updateSettings({ model: level === null ? model : { ...model, reasoning: level } })
  },

  switchModel(typed) {
    const { settings, notify } = get()
    const t = makeTranslator(settings.language)
    const query = typed.trim()
    if (!query) {
      set({ modelPickerOpen: true })
      return notify(t('slash.model.hint'))
    }
    const found = resolveModelQuery(settings, query)
    if (!found) return notify(t('slash.model.notFound', null, { q: query }))
    get().setModel(found.provider, found.model)
    set(({ session }) => ({ session: session && { ...session, model: `${found.provider}/${found.model}` } }))
    const text = t('slash.model.switched', null, { ...found })
    get().appendAside(text, 'system-status')
    notify(text)
  },
})
