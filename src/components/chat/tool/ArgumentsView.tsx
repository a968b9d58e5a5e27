/*
 * Lists the arguments of a tool call as names and values, each value drawn by its type. Long texts
 * pass through a shared helper that shows a short form and a button for the rest. Objects and
 * arrays become indented JSON and are then treated like any text of several lines.
 */
import { type ReactNode, useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { Button } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { isPathArgument } from './toolTarget.ts'

/**
 * Blocks are cut by lines, single-line texts by characters.
 */
const MAX_LINES = 10
const MAX_LENGTH = 400

export function ArgumentsView({ args }: { args: Record<string, unknown> }) {
  const t = useT()
  const entries = Object.entries(args)
  if (entries.length === 0) return <p className="args-none">{t('tool.noArgs')}</p>
  return (
    <dl className="args">
      {entries.map(([key, value]) => (
        <div key={key}>
          <dt dir="ltr">{key}</dt>
          <dd>
            <Value name={key} value={value} />
          </dd>
        </div>
      ))}
    </dl>
  )
}

function Value({ name, value }: { name: string; value: unknown }) {
  // Has to come before the JSON case, since typeof null is 'object' and it would be printed as a
  // block.
  if (value === null) return '—'
  if (typeof value === 'boolean') return <code data-value={value}>{String(value)}</code>
  if (typeof value === 'number') return <code>{value}</code>
  if (typeof value !== 'string') return <TextBlock text={JSON.stringify(value, null, 1)} />
  // Tested before the path check, so a value with line breaks is always shown as a block.
  if (value.includes('\n')) return <TextBlock text={value} />
  if (isPathArgument(name, value)) {
    return (
      <span className="args-path" dir="ltr">
        <code>{value}</code>
        <CopyButton text={() => value} />
      </span>
    )
  }
  // A text of 401 characters is cut to 400 and an ellipsis. One of up to 400 is passed unchanged,
  // which tells the helper that no button is needed. The tooltip holds the full value either way.
  return (
    <Shortened text={value} short={value.length > MAX_LENGTH ? `${value.slice(0, MAX_LENGTH)}…` : value}>
      {(shown) => (
        <span dir="auto" title={value}>
          {shown}
        </span>
      )}
    </Shortened>
  )
}

/**
 * Of twelve lines the first ten are shown; with ten or fewer, the joined text equals the original
 * and no button appears.
 */
const TextBlock = ({ text }: { text: string }) => (
  <Shortened text={text} short={text.split('\n').slice(0, MAX_LINES).join('\n')}>
    {(shown) => <pre dir="ltr">{shown}</pre>}
  </Shortened>
)

/** A text that can be shown whole, and then stays so. */
function Shortened(props: { text: string; short: string; children: (shown: string) => ReactNode }) {
  const { text, short, children } = props
  const t = useT()
  // Each value has its own state, so unfolding one leaves the others short.
  const [isWhole, setWhole] = useState(false)
  return (
    <>
      {children(isWhole ? text : short)}
      {!isWhole && short !== text && (
        <Button variant="ghost" onClick={() => setWhole(true)}>
          {t('tool.showMore')}
        </Button>
      )}
    </>
  )
}
