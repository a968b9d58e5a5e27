/*
 * Draws the top of the chat column in two rows: buttons for the conversation and the view above,
 * its title, model and permission mode below. What it shows is read from the app store through
 * selectors, and clicks call store actions, so the header keeps no state of its own. The focus
 * button flips `focusMode`, which also brings up the hint line at the bottom. RunDetailsButton
 * toggles `skillsOpen`, the same flag by which RunDetails decides whether to show outside a run.
 */
import { ListTree, Maximize2, MessagesSquare, Minimize2, Plus } from 'lucide-react'
import { PERMISSION_MODES } from '../../../shared/run/vocabulary.ts'
import { useViewOpener } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { nextInCycle } from '../../lib/cycle.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ModelChip } from '../composer/ModelChip.tsx'
import { IconButton } from '../ui/Button.tsx'
import { Kbd } from '../ui/marks.tsx'
import { MoreActionsMenu } from './MoreActionsMenu.tsx'
import { SessionTitle } from './SessionTitle.tsx'

export function ChatHeader() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  const isAlone = useAppStore((s) => s.focusMode)
  // Besides choosing the next mode on a click, the value is built into text keys: each mode needs
  // `tb.mode.<mode>` for its name and `tb.mode.<mode>.desc` for the tooltip.
  const mode = useAppStore((s) => s.settings.permissionMode)
  // Taken without a subscription, since handlers only call these. A value that is drawn needs a
  // selector, as above, or its changes would not redraw the header.
  const { setMode, newSession, setFocusMode } = useAppStore.getState()
  // Without an opener for this view the button is left out, not shown disabled.
  const openSessions = useViewOpener()('sessions')
  // Names what the next click does, not the present state.
  const focusLabel = t(isAlone ? 'chat.focusExit' : 'chat.focusEnter')
  const FocusIcon = isAlone ? Minimize2 : Maximize2
  return (
    <header className={running ? 'chat-head is-running' : 'chat-head'}>
      <div className="chat-head-row">
        <p className="eyebrow">
          <b aria-hidden>V</b>
          <span>01</span> {t('chat.console')}
          <span className="run-bars" aria-hidden>
            <i />
            <i />
            <i />
          </span>
        </p>
        <IconButton aria-label={t('chat.new')} title={t('chat.new')} onClick={() => void newSession()}>
          <Plus size={16} aria-hidden />
        </IconButton>
        {openSessions && (
          <IconButton aria-label={t('rail.sessions')} title={t('rail.sessions')} onClick={openSessions}>
            <MessagesSquare size={14} aria-hidden />
          </IconButton>
        )}
        <RunDetailsButton />
        <IconButton
          active={isAlone}
          aria-pressed={isAlone}
          aria-label={focusLabel}
          title={focusLabel}
          onClick={() => setFocusMode(!isAlone)}
        >
          <FocusIcon size={13} aria-hidden />
        </IconButton>
        <MoreActionsMenu />
      </div>
      <div className="chat-head-row">
        <SessionTitle />
        <ModelChip className="chat-pill" label="mp.title" />
        <button
          type="button"
          className="chat-pill"
          data-mode={mode}
          aria-label={`${t('settings.permissions')}: ${t(`tb.mode.${mode}`)}`}
          title={t(`tb.mode.${mode}.desc`)}
          onClick={() => setMode(nextInCycle(PERMISSION_MODES, mode))}
        >
          {t(`tb.mode.${mode}`)}
        </button>
      </div>
      {isAlone && (
        <p className="focus-hint">
          <span>{t('chat.focusHint')}</span>
          <span>
            <Kbd>Esc</Kbd> {t('chat.focusExitShort')}
          </span>
        </p>
      )}
    </header>
  )
}

/** During a run the details are on show anyway. */
function RunDetailsButton() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  // The flag outlives a run: the button is disabled and drawn inactive meanwhile, but its value
  // stays, so details that were open before are open afterwards.
  const isOpen = useAppStore((s) => s.skillsOpen)
  const setSkillsOpen = useAppStore((s) => s.setSkillsOpen)
  const label = t(isOpen ? 'chat.hideDetails' : 'chat.showDetails')
  return (
    <IconButton
      active={isOpen && !running}
      aria-expanded={isOpen && !running}
      aria-label={label}
      title={label}
      disabled={running}
      onClick={() => setSkillsOpen(!isOpen)}
    >
      <ListTree size={14} aria-hidden />
    </IconButton>
  )
}
