import { useT } from '../../../hooks/useT.ts'
import { classes } from '../../ui/classes.ts'
import { TextInput } from '../../ui/inputs.tsx'
import { keepKeys, usePending } from './usePending.ts'

interface SettingsTextInputProps {
  value: string
  onChange: (value: string) => void
  label?: string
  placeholder?: string | undefined
  /** For what is code and not prose. */
  mono?: boolean | undefined
  disabled?: boolean
}

/** One line of text. It counts when the field is left, so that not every key saves the settings. */
export function SettingsTextInput({
  value,
  onChange,
  label,
  placeholder,
  mono = false,
  disabled,
}: SettingsTextInputProps) {
  const t = useT()
  const { text, typed, type, settle } = usePending(value)
  return (
    <TextInput
      className={classes('set-text', mono && 'mono')}
      dir={mono ? 'ltr' : undefined}
      aria-label={label ?? t('set.ctl.value.v1131')}
      value={text}
      placeholder={placeholder}
      disabled={disabled}
      spellCheck={false}
      autoComplete="off"
      onChange={(event) => type(event.target.value)}
      onBlur={() => {
        settle()
        if (typed !== null && typed !== value) onChange(typed)
      }}
      onKeyDown={(event) => {
        keepKeys(event)
        if (event.key === 'Enter') event.currentTarget.blur()
      }}
    />
  )
}
