/*
 * Picks the two suggestions from the store and loads the card of each only when there is a text to
 * show.
 */
import { useAppStore } from '../../../store/appStore.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'

// They come up once in a while, and their scripts with them.
const Workflow = lazySurface(
  async () => (await import('./RepeatedWorkflowCard.tsx')).RepeatedWorkflowCard,
  null,
)
const Flow = lazySurface(async () => (await import('./FlowSuggestCard.tsx')).FlowSuggestCard, null)

export function WorkflowSuggestion() {
  const text = useAppStore((s) => s.dnaSuggestion?.text)
  // The text as key gives a new suggestion a fresh card, with no busy state left over.
  return text ? <Workflow key={text} text={text} /> : null
}

export function FlowSuggestion() {
  const text = useAppStore((s) => s.flowSuggest?.text)
  return text ? <Flow key={text} text={text} /> : null
}
