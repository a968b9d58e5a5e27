import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import type { CheckpointEntry } from '../../../../shared/workspace/git.ts'
import { useNow } from '../../../hooks/useNow.ts'
import { usePoll } from '../../../hooks/usePoll.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { workspaceOf } from '../../../store/run/params.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { relativeStep } from './relativeStep.ts'

const SHOWN = 12
const EVERY_MS = 30_000

/** The states that the files can go back to. */
export function SessionTimeline() {
  const isOn = useAppStore((s) => readField(fields.checkpoints, s.settings))
  // Another conversation may work in another folder: its list begins anew.
  const place = useAppStore((s) => `${s.session?.id} ${workspaceOf(s.session, s.workspace)}`)
  return isOn ? <Timeline key={place} /> : null
}

function Timeline() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  const { listCheckpoints, restoreFiles, notify } = useAppStore.getState()
  const [armed, arm] = useState<CheckpointEntry | null>(null)
  const [isRestoring, setRestoring] = useState(false)
  // Runs leave new states behind, and so does going back.
  const { data } = usePoll(() => listCheckpoints().catch(() => []), EVERY_MS, [running, isRestoring])
  const steps = (Array.isArray(data) ? data : []).slice(0, SHOWN).reverse()
  // The agent may have begun to write since it was asked.
  const asked = running || isRestoring ? null : armed
  useKeyLayer(asked !== null, ({ key }) => {
    if (key !== 'Escape') return undefined
    arm(null)
    return 'take'
  })

  async function restore({ id }: CheckpointEntry): Promise<void> {
    arm(null)
    setRestoring(true)
    try {
      notify(t('tl.restored') + (await restoreFiles(id)))
    } catch {
      notify(t('tl.restoreFailed'))
    }
    setRestoring(false)
  }

  // That there is nothing to go back to need not be said with each run.
  if (running && steps.length === 0) return null
  return (
    <section className="timeline" aria-label={t('tl.title')}>
      {asked && (
        <div className="float timeline-question" role="alertdialog" aria-label={t('tl.restore')}>
          <p>{t('tl.restoreConfirm', null, { label: asked.label })}</p>
          <Button variant="primary" onClick={() => void restore(asked)}>
            {t('tl.restore')}
          </Button>
          <IconButton aria-label={t('ui.close')} title={t('ui.close')} onClick={() => arm(null)}>
            <X size={13} aria-hidden />
          </IconButton>
        </div>
      )}
      {data && steps.length === 0 && <p className="hint">{t('tl.empty')}</p>}
      {steps.length > 0 && (
        <Steps
          steps={steps}
          armed={asked}
          isOff={running || isRestoring}
          onChoose={(step) => (step.id === asked?.id ? void restore(step) : arm(step))}
        />
      )}
    </section>
  )
}

interface StepsProps {
  /** The oldest first. */
  steps: readonly CheckpointEntry[]
  armed: CheckpointEntry | null
  isOff: boolean
  onChoose: (step: CheckpointEntry) => void
}

function Steps({ steps, armed, isOff, onChoose }: StepsProps) {
  const t = useT()
  const list = useRef<HTMLOListElement>(null)
  const newest = steps.at(-1)?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: the present is what one wants to see, whenever it has moved
  useEffect(() => {
    const { current } = list
    // To the end of the line, which has a negative place where one reads from the right.
    current?.scrollTo({ left: current.matches(':dir(rtl)') ? -current.scrollWidth : current.scrollWidth })
  }, [newest])
  return (
    <ol className="timeline-steps" ref={list}>
      {steps.map((step) => {
        const title = `${step.label} · ${t('tl.restore')}`
        return (
          <li key={step.id}>
            <button
              type="button"
              className={step.id === armed?.id ? 'timeline-step is-armed' : 'timeline-step'}
              disabled={isOff}
              title={title}
              aria-label={`${title}: ${step.label}`}
              onClick={() => onChoose(step)}
            >
              <span dir="auto">{step.label}</span>
              <Ago at={step.at} />
            </button>
          </li>
        )
      })}
      <li className="timeline-now">{t('tl.now')}</li>
    </ol>
  )
}

function Ago({ at }: { at: number }) {
  const t = useT()
  const digits = useNumerals()
  const step = relativeStep(useNow(EVERY_MS) - at)
  return <small>{step ? digits(step.count) + t(`tl.rel.${step.unit}`) : t('tl.rel.now')}</small>
}
