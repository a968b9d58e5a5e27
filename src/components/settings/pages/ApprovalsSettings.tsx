/*
 * Draws two cards: a switch for full access, and a list of remembered approval rules that can be
 * revoked one by one. The switch reads the permission mode through its settings field but writes
 * it through the store's `setMode`. The rules are loaded over the bridge for the open folder,
 * narrowed by `rulesOf`, and handed to `RuleLine`, which calls back with the key of the rule to
 * drop. The folder from the store drives the loading, so a change of folder asks again, and an
 * answer counts only for the folder it was asked for.
 */
import { Ban, Check, X } from 'lucide-react'
import { useState } from 'react'
import type { ApprovalRule, ApprovalRuleListing } from '../../../../shared/security.ts'
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useField } from '../../../hooks/useField.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { formatDateTime } from '../../../lib/format/dateTime.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { LoadFailure } from '../../pages/kit/ItemList.tsx'
import { Button } from '../../ui/Button.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { SettingNote } from '../../ui/settings.tsx'
import { Row, SettingCard } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'

/** What the agent may do without asking, and taking it back. */
export function ApprovalsSettings() {
  return (
    <SettingsSection id="approvals">
      <FullAccessCard />
      <RulesCard />
    </SettingsSection>
  )
}

function FullAccessCard() {
  const t = useT()
  const [mode] = useField(f.permissionMode)
  const setMode = useAppStore((s) => s.setMode)
  // Modes other than 'fullAccess' read as off here. Switching off sets 'default' and does not
  // bring back the mode that was set before full access.
  const isOn = mode === 'fullAccess'
  return (
    <SettingCard title="settings.approvals.fullAccess">
      <Row k="settings.approvals.fullAccess.label" hint="settings.approvals.fullAccess.hint" isCareful={isOn}>
        {(label) => (
          <Switch label={label} checked={isOn} onChange={(on) => setMode(on ? 'fullAccess' : 'default')} />
        )}
      </Row>
      <div className="grants">
        <h4>{t('settings.approvals.exactly')}</h4>
        <ul>
          {['write', 'cmd', 'keep'].map((grant) => (
            <li key={grant}>{t(`settings.approvals.grant.${grant}`)}</li>
          ))}
        </ul>
        <p>{t('settings.approvals.warning')}</p>
      </div>
    </SettingCard>
  )
}

/**
 * A list of six or fewer gets no button. With nine rules, six are drawn and the button names the
 * total, 9, not the three that are hidden.
 */
const FIRST = 6

/** The rules that a revoke here can reach: those of the open folder, or all of them without one. */
const rulesOf = ({ groups }: ApprovalRuleListing, workspace: string): ApprovalRule[] =>
  groups.filter((group) => !workspace || group.workspace === workspace).flatMap(({ rules }) => rules)

/**
 * An 'mcp:' key is cut before `command` is looked at, so it wins even when both are there:
 * 'mcp:files' gives 'files'. Otherwise the command is shown, and if that is empty, the key without
 * its prefix: 'cmd:npm test' gives 'npm test'. A key with neither prefix comes back whole.
 */
export function ruleText({ key, command }: Pick<ApprovalRule, 'key' | 'command'>): string {
  if (key.startsWith('mcp:')) return key.slice('mcp:'.length)
  return command || key.replace(/^cmd:/, '')
}

const UNREAD = { en: 'The rules could not be read.', ar: 'تعذّرت قراءة القواعد.' }

function RulesCard() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const workspace = useAppStore((s) => s.workspace)
  const [isAll, setAll] = useState(false)
  // The answer carries the folder it was asked for, because the store may have moved on by the
  // time it arrives. The check below compares the two. An empty folder is sent as undefined, and
  // `rulesOf` then keeps the groups of all folders.
  const { data, error, reload } = useLoad(async () => {
    const listing = await ask('approvalsList', workspace || undefined)
    return { workspace, file: listing.file, rules: rulesOf(listing, workspace) }
  }, [workspace])
  // Until the new folder has answered, the old one's rules are wrong.
  const known = data?.workspace === workspace ? data : null
  // Empty while loading as well, so the note about having no rules must stay behind the check of
  // `known`.
  const rules = known?.rules ?? []

  async function revoke(key: string): Promise<void> {
    const { notify } = useAppStore.getState()
    try {
      // Revoking goes by key, and the answer is a count, which the notice repeats in the user's
      // numerals.
      const count = await ask('approvalsRevoke', workspace, key)
      notify(t('settings.approvals.revoked', null, { n: digits(count) }))
    } catch {
      notify(t('settings.approvals.revokeFail'))
    }
    // Runs after a failure too, so the list shows what is really stored and not what the click was
    // meant to do.
    reload()
  }

  return (
    <SettingCard title="settings.approvals.rules">
      {error !== null ? (
        <LoadFailure error={text(UNREAD)} onRefresh={reload} action="chat.retry" />
      ) : !known ? (
        <SettingNote>{t('common.loading')}</SettingNote>
      ) : (
        rules.length === 0 && <SettingNote>{t('settings.approvals.empty')}</SettingNote>
      )}
      <ul className="set-records">
        {(isAll ? rules : rules.slice(0, FIRST)).map((rule) => (
          <RuleLine key={`${rule.key} ${rule.allow} ${rule.ts}`} rule={rule} onRevoke={revoke} />
        ))}
      </ul>
      {rules.length > FIRST && (
        <Button variant="ghost" aria-expanded={isAll} onClick={() => setAll(!isAll)}>
          {isAll
            ? t('settings.approvals.showLess')
            : t('settings.approvals.showMore', null, { n: digits(rules.length) })}
        </Button>
      )}
      <SettingNote>
        {t('settings.approvals.note')}
        {known?.file && (
          <code className="set-path" dir="ltr">
            {known.file}
          </code>
        )}
      </SettingNote>
    </SettingCard>
  )
}

/**
 * The revoke buttons share one visible word, so the accessible label adds the rule's text to tell
 * them apart. A `ts` of zero or less draws no time.
 */
function RuleLine({ rule, onRevoke }: { rule: ApprovalRule; onRevoke: (key: string) => Promise<void> }) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const { key, command, ts, allow } = rule
  const shown = ruleText(rule)
  const revoke = t('settings.approvals.revoke')
  return (
    <li className={allow ? 'is-allowed' : 'is-refused'}>
      {allow ? <Check size={14} aria-hidden /> : <Ban size={14} aria-hidden />}
      <div>
        <code dir="ltr" title={command || key}>
          {shown}
        </code>
        <small>
          <b>{t(allow ? 'settings.approvals.alwaysAllow' : 'settings.approvals.alwaysReject')}</b>
          {' · '}
          <code dir="ltr">{key}</code>
          {ts > 0 && ` · ${digits(formatDateTime(ts, language))}`}
        </small>
      </div>
      <Button
        variant="ghost"
        title={revoke}
        aria-label={`${revoke}: ${shown}`}
        onClick={() => void onRevoke(key)}
      >
        <X size={13} aria-hidden />
        {revoke}
      </Button>
    </li>
  )
}
