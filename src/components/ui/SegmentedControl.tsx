import type { ReactNode } from 'react'
import { moveByArrow } from './arrowKeys.ts'
import { classes } from './classes.ts'

interface Segment<T> {
  value: T
  label: ReactNode
  /** For a label that is no text. */
  name?: string
  title?: string
}

interface SegmentedControlProps<T> {
  value: T | null
  options: readonly Segment<T>[]
  onChange: (value: T) => void
  ariaLabel?: string
}

/** A few options that exclude each other. A value that is none of them marks none. The arrow keys choose, as in any radio group. */
export function SegmentedControl<T extends string | number>({
  value,
  options,
  onChange,
  ariaLabel,
}: SegmentedControlProps<T>) {
  // Tab reaches the group once.
  const stop = options.find((option) => option.value === value) ?? options[0]
  return (
    <div
      role="radiogroup"
      aria-label={ariaLabel}
      className="stamp-seg"
      onKeyDown={(event) => moveByArrow(event)?.click()}
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio field can't be drawn as a segment
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          aria-label={option.name}
          title={option.title}
          tabIndex={option === stop ? 0 : -1}
          className={classes(option.value === value && 'is-active')}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
