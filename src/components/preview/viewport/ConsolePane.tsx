/*
 * Shows the rows of the preview's console with their time and level, and scrolls to the end
 * whenever they change. The rows belong to `log`, which is made in `usePreview`, so closing this
 * pane loses none of them; only the clear button empties the list.
 */
import { SquareTerminal, X } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import type { PreviewConsole } from './consoleRows.ts'

/** What the page and its server have said. The newest is in view. */
export function ConsolePane({ log, onClose }: { log: PreviewConsole; onClose: () => void }) {
  const t = useT()
  const numerals = useNumerals()
  const rows = log.useRows()
  // Needed for the scrolling below, which runs as a layout effect: the new row is in the document
  // but not yet painted, so the old position doesn't flash up.
  const body = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new row is scrolled to
  useLayoutEffect(() => void body.current?.scrollTo(0, body.current.scrollHeight), [rows])
  return (
    <section className="console" aria-label={t('preview.console')}>
      <header>
        <SquareTerminal size={13} aria-hidden />
        <h3>{t('preview.console')}</h3>
        <Stamp>{numerals(rows.length)}</Stamp>
        <Button variant="ghost" onClick={log.clear}>
          {t('preview.clear')}
        </Button>
        <IconButton aria-label={t('common.close')} title={t('common.close')} onClick={onClose}>
          <X size={13} aria-hidden />
        </IconButton>
      </header>
      <div className="console-rows" dir="ltr" ref={body}>
        {rows.length === 0 && <p dir="auto">{t('preview.console.empty')}</p>}
        {rows.map(({ id, level, text, ts }) => (
          <div key={id} className={`console-${level}`}>
            <time>{clock.format(ts)}</time> {text}
          </div>
        ))}
      </div>
    </section>
  )
}

/**
 * Made once for all rows, as building a formatter costs far more than using it. The locale is
 * fixed whatever the language of the interface, which gives 24-hour times such as 14:05:09.
 */
const clock = new Intl.DateTimeFormat('en-GB', { timeStyle: 'medium' })
