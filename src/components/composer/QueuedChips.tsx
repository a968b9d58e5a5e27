import { X } from 'lucide-react'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'

const CHIP_LENGTH = 60

/** What was written during the run and has not been taken up yet. */
export function QueuedChips() {
  const t = useT()
  const digits = useNumerals()
  const items = useAppStore((s) => s.queuedItems)
  const count = useAppStore((s) => s.queuedCount)
  const running = useAppStore((s) => s.running)
  const steerPending = useAppStore((s) => s.steerPending)
  const dismiss = useAppStore((s) => s.dismissQueued)
  if (items.length === 0 && !steerPending) return null
  return (
    <div className="queued">
      <div className="queued-head">
        {steerPending && <span className="tag">{t('chat.steerPending')}</span>}
        {running && count > 0 && (
          <span className="tag" title={t('chat.queuedHint')}>
            QUEUED {digits(count)}
          </span>
        )}
      </div>
      {items.length > 0 && (
        <ul aria-label={t('chat.queuedHint')}>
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
      )}
    </div>
  )
}

function shortened(text: string): string {
  const line = text.replace(/\s+/g, ' ')
  return line.length > CHIP_LENGTH ? `${line.slice(0, CHIP_LENGTH)}…` : line
}
