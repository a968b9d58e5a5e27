/*
 * Lists keys with their meaning; `caps` is also the React key, so it must be unique within one
 * group.
 */
import { useText } from '../../hooks/useT.ts'
import { Kbd } from '../ui/marks.tsx'
import type { KeyGroup } from './sheet.ts'

/** What each key does. */
export function KeyRows({ rows }: Pick<KeyGroup, 'rows'>) {
  const text = useText()
  return (
    <ul className="key-rows">
      {rows.map(({ caps, label }) => (
        <li key={caps}>
          <span>{text(label)}</span>
          <Kbd>{caps}</Kbd>
        </li>
      ))}
    </ul>
  )
}
