import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { noticeView } from './notices.ts'
import { StampMark } from './StampMark.tsx'

interface Notice {
  kind?: string | undefined
  content: string
  /** How often it has happened. */
  times?: number | undefined
}

/** Every run opens with the same English word, by which its listeners know it. */
const STARTING = { en: 'Starting…', ar: 'يبدأ…' }

/** One line of the engine: a check, a break that it went on from, a change of mode. */
export function NoticeRow({ kind = 'sys', content, times = 1 }: Notice) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const { label, textKind, stamp, body, continues } = noticeView(kind, content)
  return (
    <div
      className={continues ? 'notice-row is-continuity' : 'notice-row'}
      data-notice={kind}
      data-stamp={stamp}
    >
      {stamp ? (
        <span className="tag notice-stamp" dir="ltr">
          <StampMark stamp={stamp} />
          {stamp.toUpperCase()}
        </span>
      ) : (
        <span className="tag">{t(`mv.notice.${textKind}`, label)}</span>
      )}
      <span className="notice-text" dir="auto">
        {kind === 'run_start' ? text(STARTING) : body}
        {times > 1 && (
          <span className="notice-times">
            {' '}
            <bdi>×{digits(times)}</bdi>
          </span>
        )}
      </span>
    </div>
  )
}
