import type { ReactNode } from 'react'
import { classes } from './classes.ts'

interface SegmentedControlProps<T> {
  value: T | null
  options: readonly { value: T; label: ReactNode }[]
  onChange: (value: T) => void
  ariaLabel?: string
}

/** A few options that exclude each other. A value that is none of them marks none. */
export function SegmentedControl<T extends string | number>({
  value,
  options,
  onChange,
  ariaLabel,
}: SegmentedControlProps<T>) {
  return (
    <div role="radiogroup" aria-label={ariaLabel} className="stamp-seg">
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio field can't be drawn as a segment
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          className={classes(option.value === value && 'is-active')}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
