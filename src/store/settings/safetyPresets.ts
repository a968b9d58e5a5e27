/*
 * Holds named sets of permission, guard and agent settings, applies one to the store, tells
 * whether given settings match one, and works out the patch that takes applied ones back. Only
 * `applySafetyPreset` touches the store; the comparison and the way back work on the settings
 * handed to them. The caller must therefore keep the settings from before the first preset, as
 * nothing here remembers them. `agent` is treated apart throughout, because a patch replaces that
 * group whole while a preset names only some of its members.
 */
import type { SettingsPatch } from '../../../shared/settings/patch.ts'
import type { AgentSettings, AppSettings } from '../../../shared/settings/settings.ts'
import { useAppStore } from '../appStore.ts'

export interface SafetyPreset {
  id: string
  /** The key of its name. */
  labelKey: string
  /** What it sets, for those who know the settings. */
  summary: readonly string[]
  /**
   * Applying and comparing use this alone. `summary` is separate text, so a value changed here has
   * to be changed there by hand.
   */
  patch: Pick<
    AppSettings,
    'permissionMode' | 'autoApproveEdits' | 'terminalGuard' | 'trustWorkspaceSkills'
  > & { agent: Partial<AgentSettings> }
}

/** Three postures: how much the agent may do unasked, and how strictly its work is checked. */
export const SAFETY_PRESETS: readonly SafetyPreset[] = [
  {
    id: 'safe',
    labelKey: 'set.preset.safe',
    summary: [
      'permissionMode=ask',
      'autoApproveEdits=false',
      'danger gate ON',
      'verifier fail-closed',
      'mutation gate 0.6',
      'task budget $2',
      'continueAuto=false',
      'terminal guard=on',
      'skills trust=ask',
      'taint-aware ON',
    ],
    patch: {
      permissionMode: 'default',
      autoApproveEdits: false,
      terminalGuard: 'on',
      trustWorkspaceSkills: 'ask',
      agent: {
        autoVerify: true,
        allowDangerousCommands: false,
        criticGate: true,
        taintAware: true,
        verifierMode: 'fail-closed',
        continueAuto: false,
        mutationGate: { enabled: true, threshold: 0.6, maxMutations: 60 },
        taskBudgetUsd: 2,
        autoCompact: true,
      },
    },
  },
  {
    id: 'balanced',
    labelKey: 'set.preset.balanced',
    summary: [
      'permissionMode=auto-edit',
      'autoApproveEdits=true',
      'danger gate ON',
      'verifier fail-open',
      'mutation gate 0.4',
      'auto-continue ON (4 rounds)',
      'terminal guard=warn-only',
      'skills trust=ask',
      'taint-aware ON',
      'autoVerify ON',
    ],
    patch: {
      permissionMode: 'autoEdit',
      autoApproveEdits: true,
      terminalGuard: 'warn-only',
      trustWorkspaceSkills: 'ask',
      agent: {
        autoVerify: true,
        allowDangerousCommands: false,
        criticGate: true,
        taintAware: true,
        verifierMode: 'fail-open',
        continueAuto: true,
        maxContinueRounds: 4,
        mutationGate: { enabled: true, threshold: 0.4, maxMutations: 80 },
        autoCompact: true,
      },
    },
  },
  {
    id: 'indy',
    labelKey: 'set.preset.indy',
    summary: [
      'permissionMode=full access',
      'autoApproveEdits=true',
      'danger gate SKIPPED',
      'mutation gate 0.3',
      'auto-continue 8 rounds',
      'terminal guard=off',
      'skills trust=always',
      'critic gate ON',
      'autoVerify ON',
      'network unrestricted',
    ],
    patch: {
      permissionMode: 'fullAccess',
      autoApproveEdits: true,
      terminalGuard: 'off',
      trustWorkspaceSkills: 'always',
      agent: {
        autoVerify: true,
        allowDangerousCommands: true,
        criticGate: true,
        taintAware: true,
        continueAuto: true,
        maxContinueRounds: 8,
        mutationGate: { enabled: true, threshold: 0.3, maxMutations: 120 },
        networkAllowlist: [],
        autoCompact: true,
      },
    },
  },
]

/** What the preset does not name stays as it is. False for one that nobody knows. */
export function applySafetyPreset(id: string): boolean {
  const preset = SAFETY_PRESETS.find((one) => one.id === id)
  if (!preset) return false
  const { settings, updateSettings } = useAppStore.getState()
  // The present agent settings go underneath, or the members that the preset leaves out would be
  // lost. Going from 'safe' to 'indy', `taskBudgetUsd` stays 2 and `verifierMode` stays
  // 'fail-closed', as 'indy' names neither. The merge is one level deep: `mutationGate` is
  // replaced as a whole.
  updateSettings({ ...preset.patch, agent: { ...settings.agent, ...preset.patch.agent } })
  return true
}

/** Whether the settings hold every value that the patch names. Values are compared as they are written in the file. */
export function settingsMatchPatch(
  settings: AppSettings,
  { agent, ...others }: SafetyPreset['patch'],
): boolean {
  // Without an agent group, an empty record stands in, and the agent values that the patch names
  // then count as missing.
  return holds(settings, others) && holds(settings.agent ?? {}, agent)
}

/**
 * Members that only `record` has are ignored, and empty `values` always hold. A nested value such
 * as `mutationGate` matches only with the same members in the same order, since the JSON texts are
 * compared.
 */
function holds(record: object, values: object): boolean {
  const members = new Map(Object.entries(record))
  return Object.entries(values).every(
    ([member, value]) => JSON.stringify(members.get(member)) === JSON.stringify(value),
  )
}

/**
 * The change that lays back what stood in `before`, as far as these presets have replaced it. What else has been set
 * since then stays.
 */
export function withoutPresets(
  applied: readonly SafetyPreset[],
  before: AppSettings,
  now: AppSettings,
): SettingsPatch {
  // A member named by several presets comes up several times. That does no harm, since each time
  // it gets the same value from `before`.
  const replaced = (part: (preset: SafetyPreset) => object) =>
    applied.flatMap((one) => Object.keys(part(one)))
  const old = new Map(Object.entries(before))
  const oldAgent = new Map(Object.entries(before.agent ?? {}))
  const agent = new Map(Object.entries(now.agent ?? {}))
  // Starts from the agent settings of `now`, so changes to members that no applied preset names
  // are kept. If `before` had no `maxContinueRounds` and 'balanced' set it to 4, the member is
  // removed.
  for (const member of replaced(({ patch }) => patch.agent)) {
    if (oldAgent.has(member)) agent.set(member, oldAgent.get(member))
    else agent.delete(member)
  }
  // `agent` is itself among the replaced top-level names, so the spread brings in the old group
  // whole. The line after it must stay last to put the merged group in its place. Null takes out a
  // setting that `before` did not have.
  return {
    ...Object.fromEntries(replaced(({ patch }) => patch).map((member) => [member, old.get(member) ?? null])),
    agent: Object.fromEntries(agent) as AgentSettings,
  }
}
