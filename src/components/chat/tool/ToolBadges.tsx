/*
 * Derives small figures from a tool call and shows those that apply. Changed and written lines
 * come from the arguments, so they can be shown before the call has ended; hits, lines read,
 * screenshot and exit code need the result. What a tool does, taken from its traits, decides which
 * figures are worked out, and a figure that does not apply is left out.
 */
import type { ChatMessage } from '../../../../shared/session.ts'
import { traitOf } from '../../../../shared/tools/traits.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { pickLang } from '../../../i18n/translator.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { lineChangeCounts, splitLines } from '../../diff/lines.ts'
import { diffTextsFromToolArgs } from '../../diff/toolTexts.ts'
import { countFilledLines, exitCode, screenshotIn } from './toolResult.ts'

interface Props {
  tool: string
  args: Record<string, unknown>
  result: ChatMessage | undefined
}

/** Figures of a call: what it changes, how much it found, what it ended with. */
export function ToolBadges({ tool, args, result }: Props) {
  const t = useT()
  const digits = useNumerals()
  // Needed only for the fallback wording of the unit of written lines.
  const language = useAppStore((s) => s.settings.language)
  const { does } = traitOf(tool)
  const texts = diffTextsFromToolArgs(tool, args)
  // Stays empty for a call whose arguments yield no pair of old and new text, and then no counts
  // are drawn.
  const changed = texts && lineChangeCounts(texts.oldText, texts.newText)
  // The content is checked to be a string, because arguments are of unknown type; anything else
  // counts as 0 and hides the badge.
  const written = does === 'create' && typeof args.content === 'string' ? splitLines(args.content).length : 0
  // For a search each filled line of the result counts as one hit; a read counts the same way, but
  // is shown only from two lines on.
  const hits = does === 'search' && result ? countFilledLines(result.content) : 0
  const lines = does === 'read' && result ? countFilledLines(result.content) : 0
  const screenshot = does === 'browse' && result && screenshotIn(result.content)
  // Tied to this one tool by name, not by trait. The colour follows the result's own flag, not the
  // code.
  const exit = tool === 'run_command' && result && exitCode(result)
  return (
    <>
      {changed && (
        <span className="diff-counts" dir="ltr">
          <ins>+{changed.add}</ins> <del>−{changed.del}</del>
        </span>
      )}
      {written > 0 && (
        <span className="tool-badge" title={t('mv.badge.lines', null, { n: digits(written) })}>
          {digits(written)} {t('mv.unit.lines', pickLang(language, { en: 'ln', ar: 'سطر' }))}
        </span>
      )}
      {hits > 0 && (
        <span className="tool-badge">
          {digits(hits)} {t('mv.unit.hits')}
        </span>
      )}
      {/* What fits on one line is seen below: a date, a colour, a picture. */}
      {lines > 1 && (
        <span className="tool-badge">
          {digits(lines)} {t('mv.unit.lines')}
        </span>
      )}
      {screenshot && <img className="tool-shot" src={screenshot} alt="" />}
      {exit && (
        <span className={result.resultOk === false ? 'tool-exit is-bad' : 'tool-exit'} dir="ltr">
          EXIT {digits(exit)}
        </span>
      )}
    </>
  )
}
