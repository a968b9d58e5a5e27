import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'

export function KeyHints() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  return (
    <p className="key-hints" aria-hidden>
      <kbd>↵</kbd> {t(running ? 'chat.queue' : 'chat.send')}
      <kbd>⇧↵</kbd> {t(running ? 'chat.steer' : 'sc.newline')}
    </p>
  )
}
