import { X } from 'lucide-react'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'

const CHIP_LENGTH = 60

/** What was written during the run and has not been taken up yet. */
export function QueuedChips() {
  const t = useT()
  const items = useAppStore((s) => s.queuedItems)
  const dismiss = useAppStore((s) => s.dismissQueued)
  if (items.length === 0) return null
  return (
    <ul className="queued" aria-label={t('chat.queuedHint')}>
      {items.map((text, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same text may wait twice
        <li key={at} title={text}>
          <span dir="auto">{shortened(text)}</span>
          <button
            type="button"
            aria-label={t('chat.dismissQueued')}
            title={t('chat.dismissQueued')}
            onClick={() => dismiss(at)}
          >
            <X size={11} aria-hidden />
          </button>
        </li>
      ))}
    </ul>
  )
}

function shortened(text: string): string {
  const line = text.replace(/\s+/g, ' ')
  return line.length > CHIP_LENGTH ? `${line.slice(0, CHIP_LENGTH)}…` : line
}
