/*
 * A button that copies the given text and, while useCopy reports it as copied, shows a check and a
 * translated word in place of the icon and label. Without a label it shows the icon alone until
 * then.
 */
import { Check, Copy } from 'lucide-react'
import { useT } from '../../../i18n/hooks.ts'
import { useCopy } from '../../chat/parts/useCopy.ts'

interface CopyButtonProps {
  text: string
  title: string
  /** Shown beside the icon. */
  label?: string
}

export function CopyButton({ text, title, label }: CopyButtonProps) {
  const t = useT()
  const { copied, copy } = useCopy()
  const Icon = copied ? Check : Copy
  return (
    <button type="button" className="diff-copy" aria-label={title} title={title} onClick={() => copy(text)}>
      <Icon size={12} aria-hidden />
      {copied ? t('chat.copied') : label}
    </button>
  )
}
