/*
 * Draws one saved prompt: its number, name, text on one line, facts and, while active, its
 * buttons. The row keeps no state and carries nothing out itself; it reports the key of the
 * clicked action through onAction and leaves the work to its parent. The keys of ACTIONS tie this
 * together, being at once the order of the buttons, the PromptAction type and the last part of
 * each button's text key.
 */
import { Check, Copy, CornerDownLeft, type LucideIcon, Pencil, Sparkles, Trash2 } from 'lucide-react'
import type { SavedPrompt } from '../../../../shared/learned/prompts.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { lineCount, promptVariables } from '../../../lib/savedPrompt.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { Stamp } from '../../ui/marks.tsx'

/**
 * A new key adds a button at its position, needs a text "prompts.<key>", and makes the compiler
 * ask for a handler in PromptsPanel. With satisfies the keys stay literal; a Record<string,
 * LucideIcon> annotation would widen PromptAction to any string.
 */
const ACTIONS = {
  edit: Pencil,
  copy: Copy,
  useWithAI: Sparkles,
  insert: CornerDownLeft,
  delete: Trash2,
} satisfies Record<string, LucideIcon>

export type PromptAction = keyof typeof ACTIONS

interface PromptRowProps {
  prompt: SavedPrompt
  /** Its place in the list, from 1. */
  place: number
  /** Pointer or focus is on it: only then it has its buttons. */
  isActive: boolean
  /**
   * Its text is open in the editor. This only highlights the row.
   */
  isEdited: boolean
  /** The key of what has just happened to it. */
  flash: string | undefined
  onAction: (action: PromptAction) => void
}

/** A click anywhere in the row opens the editor: the button with its name lies under the others. */
export function PromptRow({ prompt, place, isActive, isEdited, flash, onAction }: PromptRowProps) {
  const t = useT()
  const digits = useNumerals()
  const { name, text } = prompt
  // Runs of white space shrink to one blank, so "a\n\n  b" reads "a b"; the text as stored is in
  // the tooltip of an active row. The status element stays in place without a flash, because
  // screen readers announce changes inside a live region that is already there.
  return (
    <div className={classes('item-row prompt', isEdited && 'is-active')}>
      <span className="sec-no">{digits(twoDigits(place))}</span>
      <div className="item-texts">
        <div className="prompt-name">
          <button type="button" dir="auto" title={name} onClick={() => onAction('edit')}>
            {name}
          </button>
          <span role="status">
            {flash && (
              <Stamp tone="ok">
                <Check size={11} aria-hidden />
                {t(flash)}
              </Stamp>
            )}
          </span>
        </div>
        <span dir="auto" title={isActive ? text : undefined}>
          {text.replace(/\s+/g, ' ').trim()}
        </span>
        <Facts prompt={prompt} />
      </div>
      {isActive && (
        <div className="item-actions">
          {Object.entries(ACTIONS).map(([action, Icon]) => (
            <IconButton
              key={action}
              aria-label={t(`prompts.${action}`)}
              title={t(`prompts.${action}`)}
              onClick={() => onAction(action as PromptAction)}
            >
              <Icon size={14} aria-hidden />
            </IconButton>
          ))}
        </div>
      )}
    </div>
  )
}

/** When it was last saved, how long it is, and what has to be filled in. */
function Facts({ prompt: { text, updatedAt } }: { prompt: SavedPrompt }) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  // A value that Date cannot read gives NaN as its time, and a dash is shown instead of "Invalid
  // Date".
  const saved = new Date(updatedAt)
  // Shown from two lines on.
  const lines = lineCount(text)
  return (
    <div className="prompt-facts">
      <time>
        {Number.isNaN(saved.getTime()) ? '—' : saved.toLocaleDateString(language === 'ar' ? 'ar' : 'en-US')}
      </time>
      {lines > 1 && (
        <span>
          {digits(lines)} {t('prompts.lines')}
        </span>
      )}
      {promptVariables(text).map((name) => (
        <Variable key={name} name={name} />
      ))}
    </div>
  )
}

/**
 * The braces stand outside the bdi, so that an Arabic name cannot reorder them. They are written
 * as strings because bare braces would open a JSX expression.
 */
export const Variable = ({ name }: { name: string }) => (
  <code className="prompt-variable" dir="ltr">
    {'{{'}
    <bdi>{name}</bdi>
    {'}}'}
  </code>
)
