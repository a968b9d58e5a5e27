import type { ComponentProps, ReactNode } from 'react'
import { Field, TextInput } from './inputs.tsx'

interface FolderFieldProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  label: string
  value: string
  onChange: (path: string) => void
  /** Why it can't be this one. */
  error?: string | false
  /** What stands behind the field, such as a button that looks for a folder. */
  children?: ReactNode
}

/** Where the path of a folder is typed. */
export function FolderField({ label, onChange, error, children, ...input }: FolderFieldProps) {
  return (
    <Field label={label}>
      <span className="folder-field">
        <TextInput
          dir="ltr"
          className="mono"
          spellCheck={false}
          autoComplete="off"
          aria-label={label}
          aria-invalid={Boolean(error)}
          onChange={(event) => onChange(event.target.value)}
          {...input}
        />
        {children}
      </span>
      {error && (
        <span className="field-error" role="alert">
          {error}
        </span>
      )}
    </Field>
  )
}
