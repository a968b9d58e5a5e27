/*
 * Edits a whole number by typing or by two buttons, and reports each result already clamped to the
 * limits. The stored value belongs to the parent; usePending keeps the typed text apart from it,
 * so the field can show an unfinished entry. Leaving the field or pressing Enter drops that text,
 * and the stored value shows again.
 */
import { Minus, Plus } from 'lucide-react'
import { clamp } from '../../../../shared/settings/readers.ts'
import { useT } from '../../../hooks/useT.ts'
import { IconButton } from '../../ui/Button.tsx'
import { TextInput } from '../../ui/inputs.tsx'
import { keepKeys, usePending } from './usePending.ts'

interface NumberStepperProps {
  value: number
  min: number
  max: number
  step?: number
  onChange: (value: number) => void
  label?: string
  placeholder?: string
  disabled?: boolean
}

/** A whole number with a button on either side. What is typed counts at once; the field tidies itself when it is left. */
export function NumberStepper({
  value,
  min,
  max,
  step = 1,
  onChange,
  label,
  placeholder,
  disabled = false,
}: NumberStepperProps) {
  const t = useT()
  const { text, typed, type, settle } = usePending(String(value))

  const limited = (number: number) => clamp(number, min, max)
  // Ends any typing first, then reports only a real change. With a value of 5, a step of 2 and a
  // maximum of 6, plus asks for 7 and reports 6.
  const commit = (wanted: number) => {
    const next = limited(wanted)
    settle()
    if (next !== value) onChange(next)
  }
  // Who only passes through changes nothing, also where the file holds a number beyond the limits.
  const commitTyped = () => (typed === null ? settle() : commit(wholeNumber(typed) ?? value))
  // The text stays as typed while the clamped number is reported: with limits of 10 and 50, typing
  // "5" on the way to "50" reports 10 and still shows "5". An empty field or a lone minus reports
  // nothing.
  const read = (entered: string) => {
    const kept = entered.replace(/[^\d-]/g, '')
    type(kept)
    const number = wholeNumber(kept)
    if (number !== null) onChange(limited(number))
  }
  // Adds the field's label to the button's action, so that several steppers on a page can be told
  // apart; without a label the action stands alone.
  const nameOf = (key: string) => [t(key), label].filter(Boolean).join(' ')

  return (
    <span className="set-stepper" dir="ltr">
      <IconButton
        tabIndex={-1}
        aria-label={nameOf('set.ctl.decrease.v1131')}
        disabled={disabled || value <= min}
        onClick={() => commit(value - step)}
      >
        <Minus size={13} aria-hidden />
      </IconButton>
      <TextInput
        inputMode="numeric"
        aria-label={label ?? t('set.ctl.value.v1131')}
        value={text}
        placeholder={placeholder}
        disabled={disabled}
        onFocus={(event) => event.target.select()}
        onChange={(event) => read(event.target.value)}
        onBlur={commitTyped}
        onKeyDown={(event) => {
          keepKeys(event)
          // Enter settles the entry as leaving does, but the focus stays in the field.
          if (event.key === 'Enter') commitTyped()
        }}
      />
      <IconButton
        tabIndex={-1}
        aria-label={nameOf('set.ctl.increase.v1131')}
        disabled={disabled || value >= max}
        onClick={() => commit(value + step)}
      >
        <Plus size={13} aria-hidden />
      </IconButton>
    </span>
  )
}

/**
 * Null stands for text that does not begin with a number, such as "" or "-". Anything after the
 * leading digits is ignored: "12-3" gives 12.
 */
function wholeNumber(text: string): number | null {
  const number = Number.parseInt(text, 10)
  return Number.isNaN(number) ? null : number
}
