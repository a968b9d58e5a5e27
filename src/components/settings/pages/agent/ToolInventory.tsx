/*
 * Shows the tool catalogue as a settings card: a stamp with the full count, then one folding
 * section for each group with the names of its tools. All of it is derived from CORE_DEFS, so a
 * new definition of a listed kind shows up without a change here.
 */
import { CORE_DEFS } from '../../../../../shared/tools/catalogue/index.ts'
import { useNumerals } from '../../../../hooks/useT.ts'
import { Stamp } from '../../../ui/marks.tsx'
import { Row, SettingCard } from '../../kit/rows.tsx'

/**
 * A tool is listed only if its kind stands here; one of another kind would still count in the
 * total.
 */
const GROUPS = ['fs', 'exec', 'meta'] as const

/** Every tool by its name, folded under three heads. */
export function ToolInventory() {
  const digits = useNumerals()
  return (
    <SettingCard title="settings.agent.inventory">
      <Row k="settings.agent.inventory.total" hint="settings.agent.inventory.hint">
        {() => <Stamp tone="acc">{digits(CORE_DEFS.length)}</Stamp>}
      </Row>
      {GROUPS.map((group) => {
        const names = CORE_DEFS.filter(({ kind }) => kind === group).map(({ name }) => name)
        // Details elements that share a name close one another, so one group is open at a time.
        return (
          <details key={group} className="tool-group" name="tool-group">
            <summary>
              <bdi dir="ltr">
                {group} · {digits(names.length)}
              </bdi>
            </summary>
            <p>
              {names.map((name) => (
                <code key={name} dir="ltr">
                  {name}
                </code>
              ))}
            </p>
          </details>
        )
      })}
    </SettingCard>
  )
}
