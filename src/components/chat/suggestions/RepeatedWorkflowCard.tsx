/*
 * Offers to turn repeated work into a skill by sending the agent a message that contains the text
 * of that work.
 */
import './texts.ts'
import { Repeat } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { SuggestionCard } from './SuggestionCard.tsx'

/** The user does the same thing again and again: the agent could learn it. */
export function RepeatedWorkflowCard({ text }: { text: string }) {
  const t = useT()
  const { sendMessage, clearDnaSuggestion } = useAppStore.getState()
  async function create(): Promise<void> {
    // The suggestion is cleared only when the message was accepted; otherwise it stays in the
    // store and the card comes back, so the user can try again.
    if (await sendMessage(t('dna.sug.skillMsg', null, { t: text }))) clearDnaSuggestion()
  }
  return (
    <SuggestionCard
      icon={<Repeat size={14} aria-hidden />}
      title={t('dna.sug.title')}
      body={t('dna.sug.body', null, { t: text })}
      hint={t('dna.sug.hint')}
      accept={t('dna.sug.create')}
      onAccept={create}
      dismiss={t('dna.sug.dismiss')}
      onDismiss={clearDnaSuggestion}
    />
  )
}
