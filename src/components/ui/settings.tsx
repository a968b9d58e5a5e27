import type { ReactNode } from 'react'
import { classes } from './classes.ts'

interface SettingRowProps {
  label: ReactNode
  hint?: ReactNode
  /** What it costs, sends or opens, in one sentence. */
  remark?: ReactNode
  /** What is set opens a gate: the control has the colour of a warning. */
  isCareful?: boolean | undefined
  /** The control. */
  children: ReactNode
}

export function SettingRow({ label, hint, remark, isCareful, children }: SettingRowProps) {
  return (
    <div className="defrow">
      <div className="def-text">
        <div className="def-label">{label}</div>
        {hint && <div className="def-desc">{hint}</div>}
        {remark && <div className="def-remark">{remark}</div>}
      </div>
      <div className={classes('def-ctl', isCareful && 'is-careful')}>{children}</div>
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
