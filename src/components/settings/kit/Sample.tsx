import type { ReactNode } from 'react'
import { useT } from '../../../hooks/useT.ts'

/** A line of code or of the terminal, at the size that was chosen for it. */
export function Sample({ size, children }: { size: number; children: ReactNode }) {
  const t = useT()
  return (
    <figure className="set-sample">
      <figcaption>{t('settings.appearance.livePreview')}</figcaption>
      <code dir="ltr" style={{ fontSize: size }}>
        {children}
      </code>
    </figure>
  )
}
