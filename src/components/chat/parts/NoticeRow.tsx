import { useT } from '../../../hooks/useT.ts'
import { noticeView } from './notices.ts'
import { StampMark } from './StampMark.tsx'

/** One line of the engine: a check, a break that it went on from, a change of mode. */
export function NoticeRow({ kind = 'sys', content }: { kind?: string | undefined; content: string }) {
  const t = useT()
  const { label, stamp, body, continues } = noticeView(kind, content)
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
        <span className="tag">{t(`mv.notice.${kind}`, label)}</span>
      )}
      <span className="notice-text" dir="auto">
        {body}
      </span>
    </div>
  )
}
