/*
 * Shows what a result holds: images if any are found, otherwise the text cut to its first lines,
 * with a toggle for the rest. A failure also gets the `ErrorCoach`, which is given the whole
 * output rather than the lines on show.
 */
import { useMemo, useState } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { withoutColours } from '../../../lib/devLog.ts'
import { splitLines } from '../../diff/lines.ts'
import { Button } from '../../ui/Button.tsx'
import { ImageStrip } from '../parts/ImageStrip.tsx'
import { collectImages } from '../parts/images.ts'
import { ErrorCoach } from './ErrorCoach.tsx'
import { isRefusal } from './toolResult.ts'

const MAX_LINES = 6

/** What came of a call: its images, or the beginning of its output. */
export function ToolResultView({ result }: { result: ChatMessage }) {
  const t = useT()
  const digits = useNumerals()
  const [isWhole, setWhole] = useState(false)
  const { content, images: listed, resultOk } = result
  const isGood = resultOk !== false
  // Only a refusal is spared the coach. Output such as `Permission denied` has the status
  // `denied`, yet it is no refusal and counts as failed here.
  const hasFailed = !isGood && !isRefusal(result)
  const images = useMemo(() => collectImages(content, listed, isGood), [content, listed, isGood])
  // This return has to stay below the hooks, which must run in the same order on each render.
  if (images.length > 0) return <ImageStrip items={images} />

  const lines = splitLines(withoutColours(content))
  // Eight lines leave 2 hidden. Six or fewer give zero or less, and no toggle.
  const hidden = lines.length - MAX_LINES
  return (
    <div className={hasFailed ? 'tool-result is-bad' : 'tool-result'}>
      <pre dir="ltr">{(isWhole ? lines : lines.slice(0, MAX_LINES)).join('\n') || t('tool.noOutput')}</pre>
      {(hidden > 0 || hasFailed) && (
        <div className="result-actions">
          {hidden > 0 && (
            <Button variant="ghost" onClick={() => setWhole(!isWhole)}>
              {isWhole ? t('tool.showLess') : t('mv.res.more', null, { n: digits(hidden) })}
            </Button>
          )}
          {hasFailed && <ErrorCoach output={content} />}
        </div>
      )}
    </div>
  )
}
