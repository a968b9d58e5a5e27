/*
 * Offers to keep a repeated request as a flow. Accepting sends it over the bridge, tells the user
 * if the call was made, and then clears the suggestion from the store, which is also what
 * declining does.
 */
import './texts.ts'
import { Workflow } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeProbe } from '../../../store/bridge.ts'
import { SuggestionCard } from './SuggestionCard.tsx'

const NAME_LENGTH = 40

/** The user has asked for the same thing several times: a flow would ask for it with one click. */
export function FlowSuggestCard({ text }: { text: string }) {
  const t = useT()
  const { notify, dismissFlowSuggest } = useAppStore.getState()
  async function save(): Promise<void> {
    // Line breaks and runs of blanks become one blank before the cut, so the name is a single line
    // of at most 40 characters. The prompt keeps the full text.
    const name = text.replace(/\s+/g, ' ').trim().slice(0, NAME_LENGTH)
    const { called } = await bridgeProbe('flowsSave', { name, prompt: text, scope: 'global' })
    if (called) notify(t('flows.saved'))
    dismissFlowSuggest()
  }
  return (
    <SuggestionCard
      icon={<Workflow size={14} aria-hidden />}
      title={t('flows.suggest.title')}
      body={t('flows.suggest.body')}
      accept={t('flows.suggest.save')}
      onAccept={save}
      dismiss={t('flows.suggest.later')}
      onDismiss={dismissFlowSuggest}
    />
  )
}
