import type { DiffRow } from './lines.ts'

export const SIGNS = { add: '+', del: '−', ctx: ' ' }

/** A line's text, with the words marked that changed. */
export const DiffCode = ({ row: { text, segs } }: { row: DiffRow }) => (
  <code className="diff-code">
    {segs
      ? segs.map(({ k, s }, at) => {
          const Tag = k === 'ctx' ? 'span' : k === 'del' ? 'del' : 'ins'
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a line never move
          return <Tag key={at}>{s}</Tag>
        })
      : text}
  </code>
)
