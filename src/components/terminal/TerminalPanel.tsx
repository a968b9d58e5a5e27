/*
 * Draws the workspace's terminal: a header with folder, state and two controls, the banner of a
 * refused command, and the place for the screen. The emulator lives outside React's drawing.
 * `useTerminal` opens it in the element that gets `place`, and hands back `interrupt` and `clear`
 * for the buttons. Refusals come the other way, through the callback, and end up in the panel's
 * own state.
 */
import './texts.ts'
import { CircleStop, Eraser, SquareTerminal } from 'lucide-react'
import { useState } from 'react'
import type { CommandNotice } from '../../../shared/bridge/pushes.ts'
import { useNumerals, useT, useText } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { IconButton } from '../ui/Button.tsx'
import { classes } from '../ui/classes.ts'
import { Stamp } from '../ui/marks.tsx'
import { GuardBanner } from './GuardBanner.tsx'
import { useTerminal } from './useTerminal.ts'

const BLOCKED = { en: 'BLOCKED', ar: 'محظور' }

export function TerminalPanel() {
  const t = useT()
  const text = useText()
  const numerals = useNumerals()
  const isThere = useAppStore((s) => s.terminalId !== null)
  const folder = useAppStore((s) => s.terminalFolder)
  // Closing the banner empties this alone. The count stays, so the stamp in the header goes on
  // showing.
  const [blocked, setBlocked] = useState<CommandNotice | null>(null)
  const [blockedCount, setBlockedCount] = useState(0)
  // `place` has to be on its element from the first drawing on: the effect that opens the screen
  // runs once, and gives up when it finds none.
  const { place, interrupt, clear } = useTerminal((notice) => {
    setBlocked(notice)
    // The subscription keeps the callback of the first drawing, where the count is 0. Raised from
    // there instead of from the current value, it would stay at 1.
    setBlockedCount((count) => count + 1)
  })

  return (
    <section className="terminal" aria-label={t('term.title')}>
      <header>
        <span className="eyebrow">{t('term.stripEyebrow')}</span>
        <span className={classes('dot', isThere ? 'dot-ok' : 'dot-warn')} />
        <SquareTerminal size={13} aria-hidden />
        <h2>{t('term.title')}</h2>
        {folder && (
          <span className="terminal-folder" dir="ltr" title={folder}>
            {leafName(folder)}
          </span>
        )}
        {blockedCount > 0 && (
          <Stamp tone="bad" title={t('term.blockedCount')}>
            {numerals(blockedCount)} {text(BLOCKED)}
          </Stamp>
        )}
        <IconButton aria-label={t('term.interrupt')} title={t('term.interrupt')} onClick={interrupt}>
          <CircleStop size={14} aria-hidden />
        </IconButton>
        <IconButton aria-label={t('term.clear')} title={t('term.clear')} onClick={clear}>
          <Eraser size={14} aria-hidden />
        </IconButton>
      </header>
      {blocked && <GuardBanner notice={blocked} onClose={() => setBlocked(null)} />}
      <div className="terminal-screen" dir="ltr" ref={place} />
    </section>
  )
}
