/*
 * Draws the agent page of the settings: limits, efficiency, tools, context, models, hosts and
 * permissions. Most rows work directly on a field, and some notes read the same field again to
 * explain the value in force. While the page is open, a store listener compares the agent settings
 * before and after each change and tells the user when limits were filled in. The reset and that
 * listener stand outside the component, so they take language and settings from the store state,
 * not from hooks.
 */
import { useEffect } from 'react'
import { readField } from '../../../../../shared/settings/field.ts'
import { fields as f } from '../../../../../shared/settings/fields.ts'
import { CORE_DEFS } from '../../../../../shared/tools/catalogue/index.ts'
import { useField } from '../../../../hooks/useField.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { makeTranslator, pickLang } from '../../../../i18n/translator.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { Stamp } from '../../../ui/marks.tsx'
import { Switch } from '../../../ui/Switch.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { FROM_NEXT_RUN } from '../../fromNextRun.ts'
import { ChoiceRow, Row, SettingCard, StepperRow, SwitchRow } from '../../kit/rows.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { REMARKS } from '../../remarks.ts'
import { AllowedHosts } from './AllowedHosts.tsx'
import { AGENT_DEFAULTS, limitsFilledIn, rows } from './fields.ts'
import { ModelRouter } from './ModelRouter.tsx'
import { ToolInventory } from './ToolInventory.tsx'

/** How the agent works, what it may spend and whom it may reach. */
export function AgentSettings() {
  const t = useT()
  const text = useText()
  // Brings up the note at the top of the page while a run is going on.
  const isRunning = useAppStore((s) => s.running)
  // Decides whether the threshold row is drawn at all. Hiding the row doesn't itself change the
  // stored threshold.
  const [compacts] = useField(rows.autoCompact)
  // subscribe returns its own unsubscribe function, and the effect hands that back as cleanup, so
  // the listener lives exactly as long as the page is mounted. The empty list is enough because
  // tellFilledIn is a module function and uses nothing from a render.
  useEffect(() => useAppStore.subscribe(tellFilledIn), [])
  return (
    <SettingsSection id="agent" onReset={reset} resetHint={REMARKS.agentReset}>
      {isRunning && <SettingNote>{text(FROM_NEXT_RUN)}</SettingNote>}
      <SettingCard title="settings.agent.loop">
        <MaxTurnsRow />
        <StepperRow of={rows.maxRetries} k="settings.agent.maxRetries" />
        <StepperRow of={rows.taskBudgetUsd} k="settings.agent.taskBudget" />
        <SwitchRow of={rows.autoVerify} k="settings.agent.autoVerify" remark={REMARKS.autoVerify} />
      </SettingCard>
      <SettingCard title="settings.agent.efficiency">
        <SwitchRow of={rows.promptCaching} k="settings.agent.promptCaching" />
        <SwitchRow of={rows.parallelToolCalls} k="settings.agent.parallel" />
        <SwitchRow of={rows.embeddings} k="settings.agent.embeddings" remark={REMARKS.embeddings} />
        <FailoverNote />
      </SettingCard>
      <ToolProfile />
      <SettingCard title="settings.agent.context">
        <SwitchRow of={rows.autoCompact} k="settings.agent.autoCompact" />
        {compacts && (
          <StepperRow of={rows.compactThreshold} k="settings.agent.compactThreshold" hint={KEPT_WORDS} />
        )}
        <SettingNote>{t('set.agent.rulesInfo')}</SettingNote>
      </SettingCard>
      <ModelRouter />
      <AllowedHosts />
      <SettingCard title="settings.permissions">
        <SwitchRow of={f.autoApproveEdits} k="settings.autoApproveEdits" remark={REMARKS.autoApproveEdits} />
        <DangerGate />
      </SettingCard>
      <ToolInventory />
    </SettingsSection>
  )
}

/**
 * Carries both languages itself, where the other rows of the page rely on a translation key.
 */
const KEPT_WORDS = {
  en: 'How much of the newest conversation may stay word for word when the rest is summarised',
  ar: 'مقدار ما قد يبقى حرفياً من أحدث المحادثة عند تلخيص الباقي',
}

function reset() {
  // The language is read before the write. The patch holds only agent settings, so the notice
  // still comes in the right language.
  const { updateSettings, notify, settings } = useAppStore.getState()
  // A fresh copy is handed over, so the shared defaults object does not itself become part of the
  // state.
  updateSettings({ agent: { ...AGENT_DEFAULTS } })
  notify(makeTranslator(settings.language)('settings.saved'))
}

type State = ReturnType<typeof useAppStore.getState>

function tellFilledIn({ settings, notify }: State, before: State) {
  // Compares by reference: the listener runs on every store change, and those that keep the same
  // agent object end here. This also stops a loop, for if notify changes the store, the listener
  // is called again with the agent settings unchanged.
  if (settings.agent === before.settings.agent) return
  // Needs both states, as only the comparison shows what was filled in. An empty result means
  // there is nothing to tell.
  const notice = limitsFilledIn(before.settings.agent, settings.agent)
  if (notice) notify(pickLang(settings.language, notice))
}

/** Without a number of their own, runs have the engine's, which the stepper does not show. */
function MaxTurnsRow() {
  // Looks at the raw setting, since readField in the next line gives a number for the remark even
  // when none is set. The test is against undefined, so a stored 0 would count as set.
  const isSet = useAppStore((s) => s.settings.agent.maxTurns !== undefined)
  const turns = useAppStore((s) => readField(f.maxTurns, s.settings))
  const remark = {
    en: `Not set: a run may take ${turns} turns.`,
    ar: `غير مضبوط: قد يبلغ التشغيل ${turns} خطوة.`,
  }
  // Once a number is set, the stepper shows it and the remark goes away.
  return <StepperRow of={rows.maxTurns} k="settings.agent.maxTurns" remark={isSet ? undefined : remark} />
}

const FAILOVER_ON = {
  en: 'Failover is on (settings.json): a run may go on with another provider.',
  ar: 'التبديل مفعّل (settings.json): قد يكمل التشغيل مع مزوّد آخر.',
}

function FailoverNote() {
  const text = useText()
  // Only read here: this page has no switch for failover, and the text names settings.json
  // instead.
  const [isOn] = useField(f.allowModelFailover)
  return <SettingNote>{text(isOn ? FAILOVER_ON : 'settings.agent.failover.honest.v1131')}</SettingNote>
}

/**
 * Two notes are translation keys and the third is a text with both languages, which is why it is
 * shown through useText. Its count comes from the catalogue's length, so the sentence stays right
 * when tools are added or removed.
 */
const PROFILE_NOTES = {
  essential: 'settings.agent.toolProfile.essential.desc',
  balanced: 'settings.agent.toolProfile.balanced.desc',
  full: {
    en: `full — all ${CORE_DEFS.length} tools are advertised, including LSP, debugger, notebooks and the media/office builders.`,
    ar: `كامل — تُعرض جميع الأدوات (${CORE_DEFS.length})، بما فيها LSP والمصحّح ودفاتر الملاحظات وأدوات الوسائط والمكاتب.`,
  },
}

function ToolProfile() {
  const text = useText()
  // Read next to the ChoiceRow of the same field, so that the note changes along with the choice.
  const [profile] = useField(rows.toolProfile)
  return (
    <SettingCard title="settings.agent.toolProfile">
      <ChoiceRow
        of={rows.toolProfile}
        k="settings.agent.toolProfile.label"
        hint="settings.agent.toolProfile.hint"
        labels={{
          essential: 'settings.agent.toolProfile.essential',
          balanced: 'settings.agent.toolProfile.balanced',
          full: 'settings.agent.toolProfile.full',
        }}
      />
      <SettingNote>{text(PROFILE_NOTES[profile])}</SettingNote>
    </SettingCard>
  )
}

/** Dangerous commands wait for the user, unless the gate is skipped. */
function DangerGate() {
  const t = useT()
  // The switch is on when the gate is off: checked means that dangerous commands no longer wait.
  // With true, the row is marked as careful and the stamp turns from 'warn' with 'alwaysAsk' to
  // 'bad' with 'gateOff'.
  const [isSkipped, skip] = useField(rows.dangerGateSkipped)
  return (
    <>
      <Row k="settings.agent.dangerPolicy" isCareful={isSkipped}>
        {() => (
          <>
            <Stamp tone={isSkipped ? 'bad' : 'warn'}>
              {t(`settings.agent.danger.${isSkipped ? 'gateOff' : 'alwaysAsk'}`)}
            </Stamp>
            <Switch checked={isSkipped} onChange={skip} label={t('settings.agent.dangerGate')} />
          </>
        )}
      </Row>
      <SettingNote>
        {t('settings.agent.dangerGate.label')} — {t('settings.agent.dangerGate.desc')}
      </SettingNote>
    </>
  )
}
