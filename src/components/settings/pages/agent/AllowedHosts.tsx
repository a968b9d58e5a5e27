/*
 * Edits the list of allowed hosts as plain text, one host per line. Typing stays in a pending
 * text, and only leaving the field parses it and writes the list to the settings.
 */
import { useField } from '../../../../hooks/useField.ts'
import { useT } from '../../../../hooks/useT.ts'
import { TextArea } from '../../../ui/inputs.tsx'
import { Row, SettingCard } from '../../kit/rows.tsx'
import { keepKeys, usePending } from '../../kit/usePending.ts'
import { REMARKS } from '../../remarks.ts'
import { rows } from './fields.ts'
import { hostsIn } from './hosts.ts'

/** Whom the agent's requests may reach. The list counts when the field is left, and follows the settings until then. */
export function AllowedHosts() {
  const t = useT()
  const [hosts, write] = useField(rows.networkAllowlist)
  const { text, typed, type, settle } = usePending(hosts.join('\n'))
  const leave = () => {
    // The pending text is ended first, but `text` still holds what was typed, because it belongs
    // to this render.
    settle()
    const next = hostsIn(text)
    // Writes only if something was typed and the parsed list differs. Typing that parses to the
    // same hosts writes nothing, while a new order counts as a change: "a,b" is not "b,a".
    if (typed !== null && next.join() !== hosts.join()) write(next)
  }
  return (
    <SettingCard>
      <div className="set-area">
        <Row
          k="settings.agent.allowlist"
          hint={`${t('settings.agent.allowlist.hint')} ${t('settings.agent.allowlist.empty')}.`}
          remark={REMARKS.networkAllowlist}
        >
          {() => null}
        </Row>
        <TextArea
          className="mono"
          dir="ltr"
          rows={3}
          spellCheck={false}
          aria-label={t('settings.agent.allowlist')}
          placeholder={t('settings.agent.allowlist.ph')}
          value={text}
          onChange={({ target }) => type(target.value)}
          onBlur={leave}
          onKeyDown={keepKeys}
        />
      </div>
    </SettingCard>
  )
}
