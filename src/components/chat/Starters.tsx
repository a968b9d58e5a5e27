/*
 * Fills an empty conversation with suggestions to click. There are two lists: DerivedPrompts,
 * which depends partly on the git state in the store, and the fixed STARTERS. Both draw their
 * entries with Prompt, which hands its text to the store's `insertIntoComposer`.
 */
import { ArrowUpRight } from 'lucide-react'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { BrandMark } from '../ui/BrandMark.tsx'
import { Button } from '../ui/Button.tsx'

/**
 * Ends of text keys: 'tests' is looked up as `chat.starter.tests`, and that one text is both the
 * label and what is inserted.
 */
const STARTERS = ['explain', 'tests', 'app', 'assistant', 'doc']

/** What shows before the first message. */
export function Starters() {
  const t = useT()
  // Selects a boolean, not the session, so that changes within a session don't redraw this.
  const hasSession = useAppStore((s) => s.session !== null)
  const newSession = useAppStore((s) => s.newSession)
  return (
    <div className="chat-empty">
      <BrandMark size={30} />
      <h2>{t('chat.empty1')}</h2>
      <p>{t('chat.empty2')}</p>
      <DerivedPrompts />
      <ul className="starters">
        {STARTERS.map((starter) => (
          <Prompt
            key={starter}
            label={t(`chat.starter.${starter}`)}
            prompt={t(`chat.starter.${starter}`)}
            hint={t('chat.starterHint')}
          />
        ))}
      </ul>
      {!hasSession && <Button onClick={() => void newSession()}>{t('chat.new')}</Button>}
      <p className="hint">{t('chat.starterHint')}</p>
    </div>
  )
}

/** What suits the open project. */
function DerivedPrompts() {
  const t = useT()
  // Missing git state counts as no changes. With one changed file 'review' joins the list, which
  // makes four prompts instead of three.
  const hasChanges = useAppStore((s) => (s.git?.changed.length ?? 0) > 0)
  const names = ['tests', 'todos', 'deps', ...(hasChanges ? ['review'] : [])]
  return (
    <>
      <h3 className="micro-label">{t('chat.derived.title')}</h3>
      <ul className="derived-prompts">
        {names.map((name) => (
          <Prompt
            key={name}
            label={t(`chat.derived.${name}`)}
            prompt={t(`chat.derived.${name}.prompt`)}
            hint={t('chat.derived.hint')}
          />
        ))}
      </ul>
    </>
  )
}

/** A click writes it into the composer, where it can be changed before it is sent. */
function Prompt({ label, prompt, hint }: { label: string; prompt: string; hint: string }) {
  const insert = useAppStore((s) => s.insertIntoComposer)
  return (
    <li>
      <button type="button" title={hint} onClick={() => insert(prompt)}>
        {label}
        <ArrowUpRight size={13} className="points" aria-hidden />
      </button>
    </li>
  )
}
