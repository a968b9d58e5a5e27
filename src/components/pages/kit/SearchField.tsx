import { Search, X } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { useText } from '../../../hooks/useT.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'

interface SearchFieldProps
  extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onFocus' | 'onBlur'> {
  value: string
  onChange: (value: string) => void
  /** Its name, and what it says while it is empty unless there is a `placeholder`. */
  label: string
  /** For a field whose clearing takes more with it than its text. */
  onClear?: () => void
}

/** A field for a query or a filter. Escape empties it, and only then reaches whatever else it would close. */
export function SearchField({
  value,
  onChange,
  label,
  onClear = () => onChange(''),
  className,
  ...others
}: SearchFieldProps) {
  const clear = useText()({ en: 'Clear', ar: 'مسح' })
  const [hasFocus, setHasFocus] = useState(false)
  useKeyLayer(hasFocus && value !== '', ({ key }) => {
    if (key !== 'Escape') return undefined
    onClear()
    return 'take'
  })
  return (
    <div className={classes('search-field', className)}>
      <Search size={14} aria-hidden />
      <input
        className="input"
        // Empty, it goes the way of the page, with its placeholder.
        dir={value ? 'auto' : undefined}
        spellCheck={false}
        aria-label={label}
        placeholder={label}
        {...others}
        value={value}
        onFocus={() => setHasFocus(true)}
        onBlur={() => setHasFocus(false)}
        onChange={({ target }) => onChange(target.value)}
      />
      {value && (
        <IconButton
          aria-label={clear}
          title={clear}
          // The field keeps the focus, for the next query.
          onMouseDown={(event) => event.preventDefault()}
          onClick={onClear}
        >
          <X size={13} aria-hidden />
        </IconButton>
      )}
    </div>
  )
}
