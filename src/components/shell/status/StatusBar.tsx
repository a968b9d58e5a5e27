/*
 * Lays out the status bar in three groups and declares most of its small parts. StatusBar itself
 * reads only which panels exist; the parts declared below take their own values from the store, so
 * a change redraws the part concerned and not the whole bar. Clicks open a view, switch something
 * in the store or clear the notice.
 */
import { GitBranch, Globe, Info, TriangleAlert } from 'lucide-react'
import { useSurfaces, useViewOpener } from '../../../hooks/surfaces.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { classifyNoticeTone } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { HelixIcon, PreviewIcon, TerminalIcon } from '../../icons/index.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { AgentLight } from './AgentLight.tsx'
import { HonestyChip, McpChip, PerformanceChip } from './figures.tsx'
import { ModeChips } from './ModeChips.tsx'
import { ProgressStamps } from './ProgressStamps.tsx'
import { StatusChip } from './StatusChip.tsx'

/** What is going on, at a glance; most of it leads to the page where it comes from. */
export function StatusBar() {
  const { panels } = useSurfaces()
  // The role "status" makes screen readers announce changes by default; aria-live "off" stops
  // that, as the figures here change often.
  return (
    <div role="status" aria-live="off" className="statusbar">
      <div className="sb-group">
        <AgentLight />
        <SessionName />
        <i className="sb-rule" />
        <RepositoryChips />
        <i className="sb-rule" />
        <ModeChips />
        <ProgressStamps />
        <LearnedChip />
      </div>
      <div className="sb-middle">
        <NoticeChip />
      </div>
      <div className="sb-group">
        <McpChip />
        {panels.preview && <PreviewChip />}
        <HonestyChip />
        <PerformanceChip />
        {panels.terminal && <TerminalButton />}
        <LanguageChip />
      </div>
    </div>
  )
}

/**
 * Without a title it shows the text for a new chat and leaves the tooltip empty. An empty title
 * counts as a title, since only null and undefined fall through.
 */
function SessionName() {
  const t = useT()
  const title = useAppStore((s) => s.session?.title)
  return (
    <span className="sb-session" title={title ?? ''} dir="auto">
      {title ?? t('chat.new')}
    </span>
  )
}

function RepositoryChips() {
  const t = useT()
  const digits = useNumerals()
  const git = useAppStore((s) => s.git)
  const openGit = useViewOpener()('git')
  // Without a repository the count is 0, so the second chip is left out while the first says that
  // there is none.
  const changed = git?.changed.length ?? 0
  return (
    <>
      <StatusChip
        className="sb-branch"
        icon={<GitBranch size={13} aria-hidden />}
        title={git ? `${t('sb.branch')}: ${git.branch}` : t('sb.noRepo')}
        onClick={openGit}
      >
        {git?.branch ?? t('sb.noRepo')}
      </StatusChip>
      {changed > 0 && (
        <StatusChip tone="warn" title={t('sb.changed', null, { n: changed })} onClick={openGit}>
          {t('sb.changedShort', null, { n: digits(changed) })}
        </StatusChip>
      )}
    </>
  )
}

function LearnedChip() {
  const t = useT()
  const digits = useNumerals()
  const stats = useAppStore((s) => s.dnaStats)
  const patterns = useAppStore((s) => s.dna?.patterns.length ?? 0)
  const openDna = useViewOpener()('dna')
  // The first figure that exists wins, even when it is 0: with factsRecorded 0 and 7 patterns the
  // result is 0 and the chip is hidden. The length of the pattern list counts only when the stats
  // give neither figure.
  const learned = stats?.factsRecorded ?? stats?.patterns ?? patterns
  if (learned <= 0) return null
  return (
    <StatusChip
      tone="acc"
      icon={<HelixIcon size={13} />}
      title={t('sb.dnaTip', null, { n: stats?.factsRecorded ?? stats?.patterns ?? 0 })}
      onClick={openDna}
    >
      {t('sb.dna')} {digits(learned)}
    </StatusChip>
  )
}

/**
 * Shows the current notice until a click clears it.
 */
function NoticeChip() {
  const notice = useAppStore((s) => s.notice)
  const clearNotice = useAppStore((s) => s.clearNotice)
  if (!notice) return null
  // The notice is plain text without a level, so its tone is judged from the words.
  const isBad = classifyNoticeTone(notice) === 'error'
  const Icon = isBad ? TriangleAlert : Info
  return (
    <StatusChip
      tone={isBad ? 'warn' : undefined}
      icon={<Icon size={13} aria-hidden />}
      className="sb-notice"
      title={notice}
      onClick={clearNotice}
    >
      {notice}
    </StatusChip>
  )
}

function PreviewChip() {
  const t = useT()
  // Compared with true, so a missing status counts as not running.
  const dev = useAppStore((s) => s.previewStatus?.dev.running === true)
  // Uses the value read just before: dev or static is enough to be running. When both run, dev
  // names the chip and its tooltip.
  const running = useAppStore((s) => dev || s.previewStatus?.static.running === true)
  const togglePreview = useAppStore((s) => s.togglePreview)
  const name = t('status.preview')
  return (
    <StatusChip
      secondary
      tone={running ? 'ok' : undefined}
      icon={<PreviewIcon size={13} />}
      title={running ? `${name} · ${t(dev ? 'preview.runDev' : 'preview.serveStatic')}` : name}
      onClick={togglePreview}
    >
      {running ? `${name} · ${dev ? 'dev' : 'static'}` : name}
    </StatusChip>
  )
}

/**
 * The one switch here drawn as a toggle button: aria-pressed tells screen readers whether the
 * terminal is open. The result of the action is not waited for.
 */
function TerminalButton() {
  const t = useT()
  const open = useAppStore((s) => s.terminalOpen)
  const toggleTerminal = useAppStore((s) => s.toggleTerminal)
  return (
    <IconButton
      active={open}
      aria-pressed={open}
      aria-label={t('rail.terminal')}
      title={t('rail.terminal')}
      onClick={() => void toggleTerminal()}
    >
      <TerminalIcon size={14} />
    </IconButton>
  )
}

/**
 * The chip shows the language in use, not the one a click leads to: "EN" switches to Arabic, and
 * from there the click leads back to English.
 */
function LanguageChip() {
  const t = useT()
  const isEnglish = useAppStore((s) => s.settings.language === 'en')
  const setLang = useAppStore((s) => s.setLang)
  return (
    <StatusChip
      secondary
      icon={<Globe size={13} aria-hidden />}
      title={t('palette.lang')}
      onClick={() => setLang(isEnglish ? 'ar' : 'en')}
    >
      {isEnglish ? 'EN' : 'ع'}
    </StatusChip>
  )
}
