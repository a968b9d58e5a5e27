import type { ReactNode } from 'react'
import type { Field } from '../../../../shared/settings/field.ts'
import type { Choice, Range, Reader } from '../../../../shared/settings/readers.ts'
import type { Armed } from '../../../hooks/useArmed.ts'
import { useField } from '../../../hooks/useField.ts'
import { useText } from '../../../hooks/useT.ts'
import { type Text, uiStrings } from '../../../i18n/dictionary.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'
import { SelectInput, TextArea } from '../../ui/inputs.tsx'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { Switch } from '../../ui/Switch.tsx'
import * as ui from '../../ui/settings.tsx'
import { NumberStepper } from './NumberStepper.tsx'
import { SettingsSlider } from './SettingsSlider.tsx'
import { SettingsTextInput } from './SettingsTextInput.tsx'
import { keepKeys } from './usePending.ts'

/** A card of rows under a caption. */
export function SettingCard({ title, children }: { title?: Text; children: ReactNode }) {
  const text = useText()
  return <ui.SettingCard title={title && text(title)}>{children}</ui.SettingCard>
}

interface RowTexts {
  /** The row's label. Its hint is the text of the same key with ".hint" behind. */
  k: Text
  /** In place of that hint. */
  hint?: Text
  /** What it costs, sends or opens, in one sentence. It has to stay true: whoever changes the reader changes it. */
  remark?: Text | undefined
}

/** What every row below is made of. The control gets the label as its name. */
interface RowProps extends RowTexts {
  isCareful?: boolean | undefined
  children: (label: string) => ReactNode
}

export function Row({ k, hint, remark, isCareful, children }: RowProps) {
  const text = useText()
  const own = typeof k === 'string' && uiStrings.has(`${k}.hint`) ? `${k}.hint` : undefined
  const shown = hint ?? own
  const label = text(k)
  return (
    <ui.SettingRow
      label={label}
      hint={shown && text(shown)}
      remark={remark && text(remark)}
      isCareful={isCareful}
    >
      {children(label)}
    </ui.SettingRow>
  )
}

interface SwitchRowProps extends RowTexts {
  of: Field<Reader<boolean>>
  /** Switched on, it opens a gate. */
  careful?: boolean
}

export function SwitchRow({ of, careful, ...texts }: SwitchRowProps) {
  const [checked, write] = useField(of)
  return (
    <Row {...texts} isCareful={careful && checked}>
      {(label) => <Switch checked={checked} onChange={write} label={label} />}
    </Row>
  )
}

interface ChoiceRowProps<T extends string | number> extends RowTexts {
  of: Field<Choice<T>>
  /** The options' names, where the dictionary has none under the row's key with the value behind. */
  labels?: Readonly<Record<T, Text>>
  /** The values that open a gate. */
  careful?: readonly T[]
}

export function ChoiceRow<T extends string | number>({ of, labels, careful, ...texts }: ChoiceRowProps<T>) {
  const text = useText()
  const [value, write] = useField(of)
  const nameOf = (option: T) => {
    const key = `${texts.k}.${option}`
    return text(labels?.[option] ?? (uiStrings.has(key) ? key : String(option)))
  }
  const options = of.reader.options.map((option) => ({ value: option, label: nameOf(option) }))
  return (
    <Row {...texts} isCareful={value !== null && careful?.includes(value)}>
      {(label) => <SegmentedControl value={value} options={options} onChange={write} ariaLabel={label} />}
    </Row>
  )
}

interface SelectRowProps<T extends string> extends RowTexts {
  value: T
  options: readonly { value: T; label: string }[]
  onChange: (value: T) => void
}

/** For more options than fit side by side. */
export function SelectRow<T extends string>({ value, options, onChange, ...texts }: SelectRowProps<T>) {
  const choose = (index: number) => {
    const chosen = options[index]
    if (chosen) onChange(chosen.value)
  }
  return (
    <Row {...texts}>
      {(label) => (
        <SelectInput aria-label={label} value={value} onChange={({ target }) => choose(target.selectedIndex)}>
          {options.map((option) => (
            <option key={option.value} value={option.value}>
              {option.label}
            </option>
          ))}
        </SelectInput>
      )}
    </Row>
  )
}

interface SliderRowProps extends RowTexts {
  of: Field<Range>
  unit?: string
  /** Writes when the slider is let go, and not on the way. */
  onRelease?: boolean
}

export function SliderRow({ of, unit, onRelease, ...texts }: SliderRowProps) {
  const { min, max, step } = of.reader
  const [value, write] = useField(of, { soon: true })
  return (
    <Row {...texts}>
      {(label) => (
        <SettingsSlider {...{ value, min, max, step, label, onRelease }} suffix={unit} onChange={write} />
      )}
    </Row>
  )
}

export function StepperRow({ of, ...texts }: RowTexts & { of: Field<Range> }) {
  const { min, max, step } = of.reader
  const [value, write] = useField(of)
  return (
    <Row {...texts}>
      {(label) => <NumberStepper {...{ value, min, max, step, label }} onChange={write} />}
    </Row>
  )
}

interface TextRowProps extends RowTexts {
  of: Field<Reader<string>>
  placeholder?: string
  mono?: boolean
}

export function TextRow({ of, placeholder, mono, ...texts }: TextRowProps) {
  const [value, write] = useField(of)
  return (
    <Row {...texts}>
      {(label) => <SettingsTextInput {...{ value, label, placeholder, mono }} onChange={write} />}
    </Row>
  )
}

interface TextAreaRowProps extends RowTexts {
  of: Field<Reader<string>>
  placeholder?: string
  rows?: number
}

/** A longer text, across the card. The page has each letter at once. */
export function TextAreaRow({ of, placeholder, rows = 5, ...texts }: TextAreaRowProps) {
  const text = useText()
  const [value, write] = useField(of, { soon: true })
  return (
    <div className="set-area">
      <Row {...texts}>{() => null}</Row>
      <TextArea
        aria-label={text(texts.k)}
        dir="auto"
        value={value}
        placeholder={placeholder}
        rows={rows}
        onChange={({ target }) => write(target.value)}
        onBlur={() => useAppStore.getState().flushSettings()}
        onKeyDown={keepKeys}
      />
    </div>
  )
}

interface ActionRowProps extends RowTexts {
  /** What the button says. */
  action: Text
  icon: ReactNode
  onClick: () => void
  /** It is being done: a second click would do it twice. */
  busy?: boolean
  /** It can't be done now. */
  disabled?: boolean
  tone?: 'default' | 'primary' | 'danger'
}

export function ActionRow({
  action,
  icon,
  onClick,
  busy = false,
  disabled = false,
  tone = 'default',
  ...texts
}: ActionRowProps) {
  const text = useText()
  return (
    <Row {...texts}>
      {() => (
        <Button variant={tone} disabled={busy || disabled} aria-busy={busy} onClick={onClick}>
          {busy ? <Spinner /> : icon}
          {text(action)}
        </Button>
      )}
    </Row>
  )
}

/** An action that takes something away, and waits for a second click. */
export function ArmedRow({
  of: { isArmed, click },
  onClick,
  ...row
}: Omit<ActionRowProps, 'k'> & { k: string; of: Armed }) {
  const confirms = isArmed(row.k) && ({ tone: 'danger', action: 'settings.advanced.confirm' } as const)
  return <ActionRow {...row} {...confirms} onClick={() => click(row.k, onClick)} />
}
