import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { asModel, ownershipOf } from './model.ts'
import type { ListField } from './tables.ts'
import { UNREADABLE } from './texts.ts'

/** What is known of the user, as a run in the open folder sees it, and the ways to change it. */
export function useModel() {
  const t = useT()
  const text = useText()
  const dna = useAppStore((s) => s.dna)
  const { loadDna, notify } = useAppStore.getState()

  async function readOwn(): Promise<UserDNA> {
    const own = asModel(await ask('dnaGet'))
    if (!own) throw new Error(text(UNREADABLE))
    return own
  }
  // Both change together: a new fact would else look like the folder's until the other one has come.
  const { data, error, reload } = useLoad(async () => {
    const own = await readOwn()
    return { own, model: asModel(dna) ?? own }
  }, [dna])

  async function update(change: () => Promise<object> | object) {
    try {
      const answer = await ask('dnaUpdate', await change())
      if (answer?.ok === false) throw new Error('')
    } catch (failure) {
      notify([t('misc.error'), errorTextOf(failure)].filter(Boolean).join(': '))
    }
    await loadDna()
  }

  return {
    model: data?.model ?? asModel(dna),
    isOwn: ownershipOf(data?.own),
    error,
    refresh() {
      void loadDna()
      reload()
    },
    /** An empty text takes it away. */
    setNamed: (key: 'name' | 'role', value: string) =>
      update(() => ({ section: 'profile', patch: { [key]: value } })),
    /** The change begins from the user's own list, never from one with a folder's facts in it. */
    changeList: (field: ListField, change: (own: readonly string[]) => readonly string[]) =>
      update(async () => {
        const { profile } = await readOwn()
        return { section: 'profile', patch: { [field]: change(profile[field]) } }
      }),
    forget: (section: 'patterns' | 'feedback', id: string) => update(() => ({ section, id })),
  }
}

export type Model = ReturnType<typeof useModel>
