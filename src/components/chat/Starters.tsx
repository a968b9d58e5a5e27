import { ArrowUpRight } from 'lucide-react'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { BrandMark } from '../ui/BrandMark.tsx'
import { Button } from '../ui/Button.tsx'

/** `assistant` and `doc` join them with the tools that see the screen and write documents. */
const STARTERS = ['explain', 'tests', 'app']

/** What shows before the first message. */
export function Starters() {
  const t = useT()
  const hasSession = useAppStore((s) => s.session !== null)
  const { insertIntoComposer, newSession } = useAppStore.getState()
  return (
    <div className="chat-empty">
      <BrandMark size={30} />
      <h2>{t('chat.empty1')}</h2>
      <p>{t('chat.empty2')}</p>
      <ul>
        {STARTERS.map((starter) => {
          const text = t(`chat.starter.${starter}`)
          return (
            <li key={starter}>
              <button type="button" title={t('chat.starterHint')} onClick={() => insertIntoComposer(text)}>
                {text}
                <ArrowUpRight size={13} className="points" aria-hidden />
              </button>
            </li>
          )
        })}
      </ul>
      {!hasSession && <Button onClick={() => void newSession()}>{t('chat.new')}</Button>}
      <p className="hint">{t('chat.starterHint')}</p>
    </div>
  )
}
