/*
 * Renders the settings page for version details, the API server's state, usage totals, environment
 * variables, profile export and import, and destructive actions. The page component subscribes to
 * the usage log and reduces it to totals, so clearing the log further down also changes the
 * figures. The server, profile and danger cards are separate components that keep their own
 * loading, busy or confirmation state. Work that leaves the page goes through `ask` or the app
 * store, and the profile and danger actions report their results as toasts.
 */
import { Check, Download, RotateCcw, SquareTerminal, Trash2, TriangleAlert, Upload } from 'lucide-react'
import { useState } from 'react'
import { APP_VERSION } from '../../../../shared/base/version.ts'
import { PROFILE_DECLINED } from '../../../../shared/bridge/settings.ts'
import type { UsageDay } from '../../../../shared/settings/settings.ts'
import { useArmed } from '../../../hooks/useArmed.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useT } from '../../../hooks/useT.ts'
import { chooseFiles } from '../../../lib/chooseFile.ts'
import { download } from '../../../lib/download.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { formatUsd } from '../../../lib/format/money.ts'
import { showToast } from '../../../lib/toasts.ts'
import { nonNegativeNumber } from '../../../lib/usage.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { resetSettings } from '../../../store/settings/resetSettings.ts'
import { Button } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { SettingNote, SettingRow, SettingCard as TitledCard } from '../../ui/settings.tsx'
import { codeInText } from '../kit/codeInText.ts'
import { Figures } from '../kit/Figures.tsx'
import { ArmedRow, SettingCard } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'
import { REMARKS } from '../remarks.ts'
import { API_DEFAULT_PORT } from './servers/ports.ts'

const TECH_CREDITS = ['Chromium', 'React', 'TypeScript', 'Monaco Editor', 'xterm.js']

/**
 * Pairs a variable's name, which is shown as code and used as the row key, with the dictionary key
 * of its explanation. `as const` keeps the keys as literal types.
 */
const ENV_REFERENCE = [
  ['PLIMO_HOME', 'settings.advanced.env.home'],
  ['PLIMO_ENABLE_GPU', 'settings.advanced.env.gpu'],
  ['PLIMO_SMOKE', 'settings.advanced.env.smoke'],
] as const

/** What fits nowhere else, and what can't be undone. */
export function AdvancedSettings() {
  const t = useT()
  const usageLog = useAppStore((s) => s.settings.usageLog)
  const totals = usageTotals(usageLog)
  return (
    <SettingsSection id="advanced">
      <SettingCard title="settings.about">
        <div className="set-stamps">
          <Stamp tone="acc">
            {t('settings.about.version')} <bdi dir="ltr">{APP_VERSION}</bdi>
          </Stamp>
          <Stamp>VAVEDI</Stamp>
        </div>
        <SettingNote>{t('settings.about.keys')}</SettingNote>
        <ul className="set-credits">
          {TECH_CREDITS.map((name) => (
            <li key={name}>
              <Check size={12} aria-hidden />
              {name}
            </li>
          ))}
        </ul>
      </SettingCard>
      <ApiServerCard />
      <SettingCard title="settings.advanced.usageStats">
        <Figures
          of={[
            { label: 'settings.advanced.totalRuns', value: totals.runs },
            { label: 'settings.advanced.totalTokens', value: totals.tokens.toLocaleString() },
            { label: 'settings.advanced.totalCost', value: formatUsd(totals.costUsd) },
            { label: 'settings.advanced.days', value: totals.days },
          ]}
        />
      </SettingCard>
      <SettingCard title="settings.advanced.env">
        {ENV_REFERENCE.map(([name, about]) => (
          <SettingRow key={name} label={<code dir="ltr">{name}</code>} hint={codeInText(t(about))}>
            {null}
          </SettingRow>
        ))}
        <SettingNote>
          <SquareTerminal size={12} aria-hidden /> {t('settings.advanced.env.hint')}
        </SettingNote>
      </SettingCard>
      <ProfileCard />
      <DangerZone />
    </SettingsSection>
  )
}

/**
 * Adds up the log by member, while `days` is the number of entries, whatever they contain. Two
 * entries with 2 and 3 runs give `runs: 5, days: 2`; an empty log, or a value that is no array,
 * gives zero for all four figures.
 */
export function usageTotals(usageLog: readonly UsageDay[]) {
  const days = Array.isArray(usageLog) ? usageLog : []
  // Every member passes through `nonNegativeNumber` before it is added, so the sum never takes a
  // stored value as it is.
  const sum = (member: 'runs' | 'tokens' | 'costUsd') =>
    days.reduce((total, day) => total + nonNegativeNumber(day[member]), 0)
  return { runs: sum('runs'), tokens: sum('tokens'), costUsd: sum('costUsd'), days: days.length }
}

/**
 * Shows the server's state and address, with a button that opens its own settings section. Until
 * the status has arrived, the stamp says stopped and the port comes from the settings, or from the
 * default if none is stored there.
 */
function ApiServerCard() {
  const t = useT()
  const stored = useAppStore((s) => s.settings.apiServer?.port)
  const { data: status } = useLoad(() => ask('apiServerGet'), [])
  // Compared with `true` because `status` may still be undefined, which has to count as not
  // running.
  const isRunning = status?.running === true
  return (
    <SettingCard title="settings.nav.apiServer">
      <div className="set-stamps">
        <Stamp tone={isRunning ? 'ok' : 'default'}>
          {t(isRunning ? 'apiserver.running' : 'apiserver.stopped')}
        </Stamp>
        <code dir="ltr">127.0.0.1:{status?.port ?? stored ?? API_DEFAULT_PORT}</code>
        <Button onClick={() => useAppStore.getState().setSettings(true, 'apiServer')}>
          {t('settings.advanced.goApiServer')}
        </Button>
      </div>
    </SettingCard>
  )
}

/**
 * Export and import share one busy flag, so neither can be started while the other is at work.
 * Both go through `act` and differ only in their work and their failure text.
 */
function ProfileCard() {
  const t = useT()
  // Set by `act` alone, and it disables both buttons.
  const [isBusy, setBusy] = useState(false)
  // A workspace that is not open is none.
  const folder = () => useAppStore.getState().workspace || undefined

  // Runs one piece of work with the buttons disabled. The work returns the title of the success
  // toast, or null to end without one; anything it throws becomes an error toast with the text of
  // the key `failed`. The `finally` block frees the buttons in all three cases.
  async function act(failed: string, work: () => Promise<string | null>): Promise<void> {
    setBusy(true)
    try {
      const title = await work()
      if (title) showToast({ severity: 'success', title })
    } catch {
      showToast({ severity: 'error', title: t(failed) })
    } finally {
      setBusy(false)
    }
  }
  const save = () =>
    act('settings.advanced.profile.exportFailed', async () => {
      const profile = await ask('profileExport', folder())
      // The first ten characters of the ISO string are year, month and day in UTC, so close to
      // midnight the file name can differ from the local date.
      const today = new Date().toISOString().slice(0, 10)
      download(`vavedi-profile-${today}.json`, JSON.stringify(profile, null, 2), 'application/json')
      return t('settings.advanced.profile.exported')
    })
  const restore = async () => {
    // The file is chosen before `act` starts, so the buttons are not disabled while the chooser is
    // open, and choosing nothing ends without a toast.
    const [file] = await chooseFiles('application/json,.json')
    if (!file) return
    await act('settings.advanced.profile.importFailed', async () => {
      // Reading and parsing happen inside the work, so a file that is not valid JSON ends in the
      // import's error toast before anything is sent.
      const answer = await ask('profileImport', JSON.parse(await file.text()), folder())
      // A declined import is no failure: null skips the toast, and the return comes before the
      // reload, as nothing was replaced.
      if (!answer.ok && answer.error === PROFILE_DECLINED) return null
      // Thrown so that `act` shows its failure toast; the message itself is not shown.
      if (!answer.ok) throw new Error(answer.error)
      // Else the next change here would bring back what has just been replaced.
      await useAppStore.getState().reloadSettings()
      // Counts that the answer leaves out are reported as 0.
      const { skills = 0, prompts = 0 } = answer
      return t('settings.advanced.profile.imported', null, { n: skills, p: prompts })
    })
  }
  return (
    <SettingCard title="settings.advanced.profile">
      <SettingNote>{t('settings.advanced.profile.hint')}</SettingNote>
      <div className="set-actions">
        <Button disabled={isBusy} onClick={() => void save()}>
          <Download size={14} aria-hidden />
          {t('settings.advanced.profile.export')}
        </Button>
        <Button disabled={isBusy} onClick={() => void restore()}>
          <Upload size={14} aria-hidden />
          {t('settings.advanced.profile.import')}
        </Button>
      </div>
      <SettingNote>{t('settings.advanced.profile.privacy')}</SettingNote>
    </SettingCard>
  )
}

function DangerZone() {
  const t = useT()
  // One armed state serves both rows, which are told apart by their `k`. The two keys must
  // therefore stay different, or a click on one row would count for the other.
  const armed = useArmed()
  const clear = () => {
    // With an empty list, the usage card above falls back to zeros at once, since the page
    // subscribes to `usageLog`.
    useAppStore.getState().updateSettings({ usageLog: [] })
    showToast({ severity: 'success', title: t('settings.usageData.cleared') })
  }
  // The success toast waits for `resetSettings` to finish. A rejection is caught here, because the
  // row calls this with `void` and nobody else would handle it.
  const reset = async () => {
    try {
      await resetSettings()
      showToast({ severity: 'success', title: t('settings.advanced.resetAll.done') })
    } catch (error) {
      // Falls back to the plain string form when `errorTextOf` finds no text, so the toast is not
      // left without a title.
      showToast({ severity: 'error', title: errorTextOf(error) || String(error) })
    }
  }
  // The title is markup with an icon, so it goes to `TitledCard`; the `SettingCard` of the kit
  // takes a text and translates it itself.
  const title = (
    <>
      <TriangleAlert size={12} aria-hidden /> {t('settings.advanced.danger')}
    </>
  )
  return (
    <TitledCard title={title}>
      <SettingNote>{t('settings.advanced.danger.hint')}</SettingNote>
      <ArmedRow
        of={armed}
        k="settings.usageData"
        hint="settings.advanced.clearUsage.hint"
        action="settings.usageData.clear"
        icon={<Trash2 size={14} aria-hidden />}
        onClick={clear}
      />
      <ArmedRow
        of={armed}
        k="settings.advanced.resetAll"
        hint={REMARKS.resetAll}
        action="settings.advanced.resetAll"
        icon={<RotateCcw size={14} aria-hidden />}
        onClick={() => void reset()}
      />
    </TitledCard>
  )
}
