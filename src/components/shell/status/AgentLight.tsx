/*
 * Shows the agent's state as a small light whose label is also its tooltip. The state is worked
 * out from the store at each change, and the resulting word picks both the label and the CSS
 * class.
 */
import { useT } from '../../../hooks/useT.ts'
import { pickLang } from '../../../i18n/translator.ts'
import { type AppStore, useAppStore } from '../../../store/appStore.ts'

const STATES = {
  running: { en: 'agent running', ar: 'الوكيل يعمل' },
  error: { en: 'agent error', ar: 'خطأ في الوكيل' },
  idle: { en: 'agent idle', ar: 'الوكيل خامل' },
}

export function AgentLight() {
  const t = useT()
  const state = useAppStore(agentState)
  const language = useAppStore((s) => s.settings.language)
  const name = t('sb.led.state', pickLang(language, STATES[state]))
  return <span role="img" className={`sb-light is-${state}`} aria-label={name} title={name} />
}

/** The newest word of the agent counts, whatever the user has said since. */
function agentState({ running, session }: AppStore): keyof typeof STATES {
  // A run in progress hides an earlier error.
  if (running) return 'running'
  // An error is told by the model name "error" on the last assistant message. A user message after
  // it is passed over, so the light stays on error until the next run; no session means idle.
  return session?.messages.findLast((row) => row.role === 'assistant')?.model === 'error' ? 'error' : 'idle'
}
