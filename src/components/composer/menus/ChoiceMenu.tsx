import { Fragment, type ReactNode, useEffect, useId, useState } from 'react'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { closeDraftMenu, useDraft } from '../../../store/conversation/draft.ts'
import { classes } from '../../ui/classes.ts'
import { pointAt } from '../field.ts'

export interface Choice {
  id: string
  /** Said once, above the first row of several. */
  group?: string
  row: ReactNode
  /** What is typed names this one and not the longer ones that begin with it. */
  isNamed?: boolean
  choose(): void
}

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 }

/** Above the field, which keeps the focus: its keys move here and choose. Each letter begins at the top again, or at what it has completed. */
export function ChoiceMenu({ label, choices }: { label: string; choices: readonly Choice[] }) {
  const id = useId()
  const text = useDraft((s) => s.text)
  const [mark, setMark] = useState<{ text: string; at: number }>()
  const active =
    mark?.text === text
      ? Math.min(mark.at, choices.length - 1)
      : Math.max(
          0,
          choices.findIndex(({ isNamed }) => isNamed),
        )
  const activeId = choices.length > 0 ? `${id}${active}` : null

  useKeyLayer(choices.length > 0, ({ key, shiftKey, target }) => {
    if (!(target instanceof HTMLTextAreaElement)) return undefined
    const step = STEPS[key]
    if (step) setMark({ text, at: (active + step + choices.length) % choices.length })
    else if (key === 'Enter' && !shiftKey) choices[active]?.choose()
    else if (key === 'Escape') closeDraftMenu()
    else return undefined
    return 'take'
  })
  useEffect(() => {
    pointAt(activeId)
    if (activeId) document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' })
    return () => pointAt(null)
  }, [activeId])

  if (choices.length === 0) return null
  return (
    <div role="listbox" tabIndex={-1} aria-label={label} className="float choice-menu">
      {choices.map((choice, at) => (
        <Fragment key={choice.id}>
          {choice.group && choice.group !== choices[at - 1]?.group && (
            <p className="micro-label">{choice.group}</p>
          )}
          <div
            id={`${id}${at}`}
            role="option"
            tabIndex={-1}
            aria-selected={at === active}
            className={classes('choice', at === active && 'is-on')}
            // A pointer that lies still chooses nothing when the list moves below it.
            onPointerMove={() => at !== active && setMark({ text, at })}
            onMouseDown={(event) => {
              event.preventDefault()
              choice.choose()
            }}
          >
            {choice.row}
          </div>
        </Fragment>
      ))}
    </div>
  )
}
