/*
 * Gives the native controls their shared look and passes every other prop on to the element. A
 * `className` from outside is added to `input` and does not replace it.
 */
import type { ComponentProps, ReactNode } from 'react'
import { classes } from './classes.ts'

export const TextInput = ({ className, ...others }: ComponentProps<'input'>) => (
  <input className={classes('input', className)} {...others} />
)

export const TextArea = ({ className, ...others }: ComponentProps<'textarea'>) => (
  <textarea className={classes('input', className)} {...others} />
)

export const SelectInput = ({ className, ...others }: ComponentProps<'select'>) => (
  <select className={classes('input', className)} {...others} />
)

interface FieldProps {
  label: ReactNode
  hint?: ReactNode
  /** The control. */
  children: ReactNode
}

/**
 * The control lies inside the label, which names it without any id. The hint lies there too, and
 * runs left to right in either language.
 */
export function Field({ label, hint, children }: FieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is among the children
    <label className="field">
      <span className="micro-label">{label}</span>
      {children}
      {hint && (
        <span className="field-hint" dir="ltr">
          {hint}
        </span>
      )}
    </label>
  )
}
