/*
 * Draws the panel that the store holds in capabilityPanel, and nothing while there is none. The
 * store has both the text and the way to dismiss it; whether the text has just been copied comes
 * from useCopy and decides the icon and its label.
 */
import { Check, Copy, X } from 'lucide-react'
import { useCopy } from '../../hooks/useCopy.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { IconButton } from '../ui/Button.tsx'

/** Written from left to right in every language. */
const CODE = new Set(['diff', 'test'])

/** The whole output of a command, of which the conversation shows the beginning. */
export function OutputPanel() {
  const t = useT()
  const panel = useAppStore((s) => s.capabilityPanel)
  const close = useAppStore((s) => s.dismissCapabilityPanel)
  const { copied, copy } = useCopy()
  // The hooks stand above this return because React needs them in the same order at each render,
  // with a panel or without.
  if (!panel) return null
  const title = t('cap.panel.title', null, { title: panel.title })
  // One label serves as tooltip and as accessible name, so both change together once the text is
  // copied.
  const copyLabel = t(copied ? 'cap.panel.copied' : 'cap.panel.copy')
  return (
    <section className="output-panel" aria-label={title}>
      <header>
        <span>{title}</span>
        <IconButton aria-label={copyLabel} title={copyLabel} onClick={() => copy(panel.text)}>
          {copied ? <Check size={13} aria-hidden /> : <Copy size={13} aria-hidden />}
        </IconButton>
        <IconButton aria-label={t('cap.panel.close')} title={t('cap.panel.close')} onClick={close}>
          <X size={13} aria-hidden />
        </IconButton>
      </header>
      <pre dir={CODE.has(panel.kind) ? 'ltr' : 'auto'}>{panel.text}</pre>
    </section>
  )
}
