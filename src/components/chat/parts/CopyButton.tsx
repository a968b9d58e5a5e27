import { Check, Copy } from 'lucide-react'
import { useT } from '../../../i18n/hooks.ts'
import { IconButton } from '../../ui/Button.tsx'
import { useCopy } from './useCopy.ts'

interface Props {
  text: () => string
  label?: string
  /** How long the check stays. */
  ms?: number
}

/** Copies what `text` gives, and shows a check for a moment. */
export function CopyButton({ text, label, ms }: Props) {
  const t = useT()
  const { copied, copy } = useCopy(ms)
  const Icon = copied ? Check : Copy
  const name = copied ? t('chat.copied') : (label ?? t('chat.copy'))
  return (
    <IconButton className={copied ? 'is-ok' : ''} aria-label={name} title={name} onClick={() => copy(text())}>
      <Icon size={12} aria-hidden />
    </IconButton>
  )
}
