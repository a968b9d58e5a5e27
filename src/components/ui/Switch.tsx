import { classes } from './classes.ts'

interface SwitchProps {
  checked: boolean
  onChange: (checked: boolean) => void
  /** Its accessible name. Without one, the switch has to stand in a `Field`. */
  label?: string
  disabled?: boolean
}

export function Switch({ checked, onChange, label, disabled }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={label}
      disabled={disabled}
      className={classes('tog', checked && 'is-on')}
      onClick={() => onChange(!checked)}
    />
  )
}
