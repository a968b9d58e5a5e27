import type { ReactNode } from 'react'

interface SettingRowProps {
  label: ReactNode
  hint?: ReactNode
  /** The control. */
  children: ReactNode
}

export function SettingRow({ label, hint, children }: SettingRowProps) {
  return (
    <div className="defrow">
      <div className="def-text">
        <div className="def-label">{label}</div>
        {hint && <div className="def-desc">{hint}</div>}
      </div>
      <div className="def-ctl">{children}</div>
    </div>
  )
}

export function SettingCard({ title, children }: { title?: ReactNode; children: ReactNode }) {
  return (
    <section className="aurora-panel set-card">
      {title && <h3 className="set-card-tt">{title}</h3>}
      {children}
    </section>
  )
}

export const SettingNote = ({ children }: { children: ReactNode }) => (
  <div className="set-note">{children}</div>
)
