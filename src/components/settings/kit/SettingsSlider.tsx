import { useState } from 'react'
import { clamp } from '../../../../shared/settings/readers.ts'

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
  /** Hands the number over when the thumb is let go: for a setting that moves the slider itself. */
  onRelease?: boolean | undefined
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
  onRelease = false,
}: SettingsSliderProps) {
  const [held, setHeld] = useState<number | null>(null)
  const shown = held ?? value
  const move = (number: number) => (held === null ? onChange : setHeld)(clamp(number, min, max))
  const release = () => {
    setHeld(null)
    if (held !== null && held !== value) onChange(held)
  }
  const share = clamp((shown - min) / (max - min), 0, 1)
  return (
    <span className="set-slider" dir="ltr">
      <input
        type="range"
        aria-label={label}
        {...{ min, max, step, disabled }}
        value={shown}
        style={{ backgroundSize: `calc(${share} * (100% - 14px) + 7px) 100%` }}
        onPointerDown={() => onRelease && setHeld(value)}
        onPointerUp={release}
        onPointerCancel={release}
        onChange={(event) => move(event.target.valueAsNumber)}
      />
      <output aria-hidden>
        {shown}
        {suffix && <small>{suffix}</small>}
      </output>
    </span>
  )
}
