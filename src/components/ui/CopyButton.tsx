import { Check, Copy } from 'lucide-react'
import { useCopy } from '../../hooks/useCopy.ts'
import { useT } from '../../hooks/useT.ts'
import { Button, IconButton } from './Button.tsx'

interface CopyButtonProps {
  text: string | (() => string)
  /** What is copied, where that is not plain to see. */
  label?: string
  /** Shows the label beside the icon. */
  isLabelled?: boolean
  /** How long the check stays. */
  ms?: number
  disabled?: boolean
}

/** Copies a text, and shows a check for a moment. */
export function CopyButton({ text, label, isLabelled = false, ms, disabled = false }: CopyButtonProps) {
  const t = useT()
  const { copied, copy } = useCopy(ms)
  const Icon = copied ? Check : Copy
  const name = copied ? t('chat.copied') : (label ?? t('chat.copy'))
  const look = {
    disabled,
    className: copied ? 'is-ok' : '',
    onClick: () => copy(typeof text === 'string' ? text : text()),
  }
  if (isLabelled) {
    return (
      <Button variant="ghost" {...look}>
        <Icon size={12} aria-hidden />
        {name}
      </Button>
    )
  }
  return (
    <IconButton aria-label={name} title={name} {...look}>
      <Icon size={12} aria-hidden />
    </IconButton>
  )
}
