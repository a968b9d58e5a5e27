import { useState } from 'react'
import { hasLogin, withoutMarks } from '../../../../../shared/models/access.ts'
import { useText } from '../../../../hooks/useT.ts'
import { Field, TextInput } from '../../../ui/inputs.tsx'

interface AddressFieldProps {
  value: string
  /** The provider's own address; empty where only the user knows one. */
  preset: string
  onChange: (address: string) => void
  /** The provider could not be enabled for want of an address. */
  isRefused: boolean
}

/** An address is stored in the clear, so one that holds a login stays in the field and goes no further. */
export function AddressField({ value, preset, onChange, isRefused }: AddressFieldProps) {
  const text = useText()
  const [withheld, setWithheld] = useState<string | null>(null)
  const label = text(preset ? 'settings.baseUrl' : { en: 'Base URL', ar: 'الرابط الأساسي' })
  const error = withheld === null ? isRefused && MISSING : LOGIN_IN_ADDRESS

  const type = (typed: string) => {
    const address = withoutMarks(typed)
    setWithheld(hasLogin(address) ? address : null)
    // What was typed so far goes too: it may be the beginning of that login.
    onChange(hasLogin(address) ? '' : address)
  }
  return (
    <Field label={label}>
      <TextInput
        dir="ltr"
        className="mono"
        spellCheck={false}
        autoComplete="off"
        aria-invalid={Boolean(error)}
        value={withheld ?? value}
        placeholder={preset || label}
        onChange={(event) => type(event.target.value)}
      />
      {error && (
        <span className="field-error" role="alert">
          {text(error)}
        </span>
      )}
    </Field>
  )
}

const MISSING = { en: 'This provider needs a base URL.', ar: 'يحتاج هذا المزوّد إلى رابط أساسي.' }
const LOGIN_IN_ADDRESS = {
  en: 'An address must not hold a name or password. Put the key into its own field.',
  ar: 'يجب ألا يحتوي الرابط على اسم مستخدم أو كلمة مرور. ضع المفتاح في حقله الخاص.',
}
