/*
 * Draws the clickable head of a card, but leaves the open state to the parent, which hands in
 * `isOpen` and `onToggle`. The tool's name gives verb and tone through `lookOf`; together with the
 * arguments it gives the chip and the text beside it through `toolTarget` and `targetLine`. The
 * result feeds the badges and, with the call's own timestamp, the duration in the pill.
 */
import { ChevronRight } from 'lucide-react'
import { visibleText } from '../../../../shared/base/visibleText.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { ToolGlyph } from '../parts/ToolGlyph.tsx'
import { lookOf } from './looks.ts'
import { StatusPill } from './StatusPill.tsx'
import { ToolBadges } from './ToolBadges.tsx'
import type { CallStatus } from './toolResult.ts'
import { plainToolName, targetLine, toolTarget } from './toolTarget.ts'

interface Props {
  msg: ChatMessage
  args: Record<string, unknown>
  result: ChatMessage | undefined
  status: CallStatus
  inARow: number
  isOpen: boolean
  onToggle: () => void
}

/** The one line that says what is called. */
export function ToolHead({ msg, args, result, status, inARow, isOpen, onToggle }: Props) {
  const t = useT()
  const digits = useNumerals()
  const tool = msg.toolName ?? ''
  const name = plainToolName(tool)
  const { verb, tone } = lookOf(tool)
  // For `mcp__db__query` the general word is joined with `db__query`. A call without a name keeps
  // the general word alone, as `filter(Boolean)` drops the empty name and with it the dot.
  const label =
    !tool || tone === 'mcp' ? [t('tool.mcp'), name].filter(Boolean).join(' · ') : t(`tool.${tool}`, tool)
  const target = toolTarget(tool, args)
  // An edit of `/w/a.ts` gives the chip `a.ts` and an empty text. The target below then stays
  // blank; the label steps in only where there is no chip either.
  const { chip, text } = targetLine(tool, target)
  return (
    <button type="button" className="tool-head" aria-expanded={isOpen} title={label} onClick={onToggle}>
      <ToolGlyph tool={tool} />
      <span className="tag" dir="ltr">
        {verb}
      </span>
      {chip && (
        <span className="tool-chip" dir="ltr" title={target.text || label}>
          {visibleText(chip)}
        </span>
      )}
      {inARow > 1 && (
        <span
          className="tool-repeat"
          dir="ltr"
          title={t('mv.stack.sameTool', null, { name, n: digits(inARow) })}
        >
          {name} ×{digits(inARow)}
        </span>
      )}
      <span className="tool-target" dir="auto" title={target.text || label}>
        {visibleText(text) || (chip ? '' : label)}
      </span>
      <span className="tool-end">
        <ToolBadges tool={tool} args={args} result={result} />
        <StatusPill status={status} ms={result && result.timestamp - msg.timestamp} />
        <ChevronRight size={13} aria-hidden className="caret" />
      </span>
    </button>
  )
}
