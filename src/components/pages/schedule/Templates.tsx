/*
 * Shows the ready-made jobs in a panel that folds, and hands the picked one to `onPick`. Nothing
 * is saved here: the page merges the name, cron and prompt into its form and opens the editor, so
 * folder, mode and id come from there.
 */
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useT, useText } from '../../../hooks/useT.ts'
import { classes } from '../../ui/classes.ts'
import { Stamp } from '../../ui/marks.tsx'
import type { JobForm } from './jobs.ts'
import { SCHEDULE_TEMPLATES } from './templates.ts'

/** Ready-made jobs, folded until somebody looks for one. */
export function Templates({ onPick }: { onPick: (job: Pick<JobForm, 'name' | 'cron' | 'prompt'>) => void }) {
  const t = useT()
  // Chooses the window's language from a bilingual pair. The name enters the form in that
  // language, while the prompt is passed on as it is written.
  const text = useText()
  // Picking leaves the panel open, so another template can be tried right away.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <section className="panel">
      <button
        type="button"
        className="templates-head"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <ChevronRight size={14} className={classes('points', isOpen && 'is-open')} aria-hidden />
        <span className="sec-tt">{t('sched.templates')}</span>
        <Stamp>{t('sch.readOnly')}</Stamp>
      </button>
      {isOpen && (
        <div className="templates">
          {SCHEDULE_TEMPLATES.map(({ id, name, description, cron, prompt }) => (
            <button
              key={id}
              type="button"
              className="template"
              title={prompt}
              onClick={() => onPick({ name: text(name), cron, prompt })}
            >
              <span>{text(name)}</span>
              <code dir="ltr">{cron}</code>
              <span className="hint">{text(description)}</span>
            </button>
          ))}
        </div>
      )}
    </section>
  )
}
