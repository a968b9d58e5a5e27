import { clamp } from '../../../../shared/settings/readers.ts'
import { TextInput } from '../../ui/inputs.tsx'
import { keepKeys, usePending } from './usePending.ts'

interface NumberFieldProps {
  value: number | undefined
  min: number
  max: number
  /** Whole numbers alone count where the step is whole. */
  step: number
  onChange: (value: number | undefined) => void
  label: string
  placeholder: string
}

/** A number that may be absent. What is typed counts at once, within the limits; the text stays until the field is left. */
export function NumberField({ value, min, max, step, onChange, label, placeholder }: NumberFieldProps) {
  const { text, type, settle } = usePending(value === undefined ? '' : String(value))
  return (
    <TextInput
      type="number"
      dir="ltr"
      className="set-number"
      aria-label={label}
      value={text}
      {...{ min, max, step, placeholder }}
      onChange={({ target }) => {
        type(target.value)
        // A number still being typed, such as "0." or "-", reads as empty.
        if (target.validity.badInput) return
        const number = target.valueAsNumber
        if (Number.isNaN(number)) return onChange(undefined)
        onChange(clamp(Number.isInteger(step) ? Math.round(number) : number, min, max))
      }}
      onBlur={settle}
      // While it has the focus, the wheel would turn the number and not the page.
      onWheel={(event) => event.currentTarget.blur()}
      onKeyDown={keepKeys}
    />
  )
}
