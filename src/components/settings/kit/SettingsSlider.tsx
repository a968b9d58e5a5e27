import { clamp } from '../../../lib/settings/readers.ts'

interface SettingsSliderProps {
  value: number
  min: number
  max: number
  step?: number
  onChange: (value: number) => void
  label?: string
  /** A short unit behind the number. */
  suffix?: string | undefined
  disabled?: boolean
}

/** A number on a range, from left to right in every language. */
export function SettingsSlider({
  value,
  min,
  max,
  step = 1,
  onChange,
  label,
  suffix,
  disabled,
}: SettingsSliderProps) {
  return (
    <span className="set-slider" dir="ltr">
      <input
        type="range"
        aria-label={label}
        {...{ value, min, max, step, disabled }}
        onChange={(event) => onChange(clamp(event.target.valueAsNumber, min, max))}
      />
      <output aria-hidden>
        {value}
        {suffix && <small>{suffix}</small>}
      </output>
    </span>
  )
}
