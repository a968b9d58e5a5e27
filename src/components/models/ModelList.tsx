import { Search } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Kbd, Stamp } from '../ui/marks.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { chooseModel } from './choose.ts'
import { ModelRow, rowId } from './ModelRow.tsx'
import { isSameModel, type PickerRow, rowsFor } from './pickerRows.ts'
import { useModels } from './useModels.ts'

/** The models by provider. The filter has the keys: the arrows move through all groups, Enter chooses. */
export function ModelList() {
  const t = useT()
  const saved = useAppStore((s) => s.settings.model)
  const filter = useAppStore((s) => s.modelFilter)
  const { groups, live, isLoading, infos } = useModels()
  const shown = useMemo(() => new Set(groups.flatMap((group) => rowsFor(group, filter))), [groups, filter])
  const rows = [...shown]

  // The row that was last pointed at, else the model in use.
  const [marked, setMarked] = useState<PickerRow | null>(null)
  const active = rows.find((row) => row === marked) ?? rows.find((row) => isSameModel(row, saved)) ?? rows[0]
  const activeId = active && rowId(active)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another filter moves the same row elsewhere
  useEffect(() => {
    if (activeId) document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' })
  }, [activeId, shown])

  const choose = useCallback((row: PickerRow) => chooseModel(row, live), [live])
  function press(event: KeyboardEvent): void {
    // An input method uses these keys to choose what is written.
    if (!active || event.nativeEvent.isComposing) return
    const step = STEPS[event.key]
    if (event.key === 'Enter') choose(active)
    else if (step) setMarked(rows.at(step(rows.indexOf(active)) % rows.length) ?? null)
    else return
    event.preventDefault()
  }

  return (
    <>
      <div className="model-filter">
        <Search size={15} aria-hidden />
        <input
          ref={takeFocus}
          role="combobox"
          aria-expanded
          aria-controls="model-list"
          aria-activedescendant={activeId}
          aria-label={t('mp.searchPh')}
          placeholder={t('mp.searchPh')}
          spellCheck={false}
          value={filter}
          onKeyDown={press}
          onChange={(event) => {
            useAppStore.setState({ modelFilter: event.target.value })
            setMarked(null)
          }}
        />
        <span className="model-keys">
          <Kbd>↑</Kbd>
          <Kbd>↓</Kbd>
          {t('mp.navMove')}
          <Kbd>↵</Kbd>
          {t('mp.navSelect')}
        </span>
      </div>
      <div id="model-list" role="listbox" tabIndex={-1} aria-label={t('mp.title')} className="model-list">
        {groups.map(({ label, lacksKey, rows: all }) => (
          <Group
            key={label}
            label={label}
            count={all.filter((row) => shown.has(row)).length}
            lacksKey={lacksKey}
          >
            {all.map((row) => (
              // Hidden, not taken out: hundreds of rows that come back at a letter would be felt.
              <div key={rowId(row)} role="presentation" hidden={!shown.has(row)} className="model-place">
                <ModelRow
                  row={row}
                  info={infos.get(row.model)}
                  isSaved={isSameModel(row, saved)}
                  isActive={row === active}
                  lacksKey={lacksKey}
                  onPoint={setMarked}
                  onChoose={choose}
                />
              </div>
            ))}
          </Group>
        ))}
        {isLoading && <Group label={t('mp.liveGroup')} count={0} isLoading />}
        {rows.length === 0 && !isLoading && (
          <p className="model-none">
            {t('mp.none')} {filter.trim() && <bdi>"{filter.trim()}"</bdi>}
          </p>
        )}
      </div>
    </>
  )
}

/** Where an arrow leads from a row. Both ends meet. */
const STEPS: Readonly<Record<string, (place: number) => number>> = {
  ArrowDown: (place) => place + 1,
  ArrowUp: (place) => place - 1,
  Home: () => 0,
  End: () => -1,
}

/** What was typed the last time goes with the first letter. */
function takeFocus(field: HTMLInputElement | null): void {
  field?.focus()
  field?.select()
}

interface GroupProps {
  label: string
  count: number
  lacksKey?: boolean | undefined
  isLoading?: boolean
  children?: ReactNode
}

function Group({ label, count, lacksKey, isLoading, children }: GroupProps) {
  const t = useT()
  const digits = useNumerals()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset has no place in a list
    <div role="group" aria-label={label} hidden={count === 0 && !isLoading}>
      <div className="model-group">
        <bdi>{label}</bdi>
        <span>{digits(count)}</span>
        {isLoading && <Spinner size={12} />}
        {lacksKey && (
          <Stamp tone="bad" title={t('mp.configure')}>
            {t('mp.noKey')}
          </Stamp>
        )}
      </div>
      {children}
    </div>
  )
}
