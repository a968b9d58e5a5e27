import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { withoutMarks } from '../../../../../shared/models/access.ts'
import { useT } from '../../../../hooks/useT.ts'
import { IconButton } from '../../../ui/Button.tsx'
import { Field, TextInput } from '../../../ui/inputs.tsx'

interface KeyFieldProps {
  value: string
  onChange: (key: string) => void
  placeholder?: string
  /** The provider could not be enabled for want of a proper key. */
  isRefused: boolean
}

/** A stored key arrives masked, so showing it shows the mask. A mask is no key to be added to: all of it is selected. */
export function KeyField({ value, onChange, placeholder, isRefused }: KeyFieldProps) {
  const t = useT()
  const [shown, setShown] = useState(false)
  const label = t('settings.apiKey')
  const toggle = t(shown ? 'settings.models.hideKey' : 'settings.models.showKey')
  const Icon = shown ? EyeOff : Eye
  return (
    <Field label={label}>
      <span className="key-row">
        <TextInput
          type={shown ? 'text' : 'password'}
          dir="ltr"
          className="mono"
          aria-label={label}
          aria-invalid={isRefused}
          placeholder={placeholder ?? label}
          spellCheck={false}
          autoComplete="off"
          value={value}
          onFocus={(event) => event.target.select()}
          onChange={(event) => onChange(withoutMarks(event.target.value))}
        />
        <IconButton aria-label={toggle} title={toggle} onClick={() => setShown(!shown)}>
          <Icon size={14} aria-hidden />
        </IconButton>
      </span>
      {isRefused && (
        <span className="field-error" role="alert">
          {t('settings.providers.errKey')}
        </span>
      )}
    </Field>
  )
}
