/*
 * Lays out captioned values as a description list. The translated label is also the React key, so
 * no two labels in a row may read the same in any language.
 */
import type { ReactNode } from 'react'
import { useText } from '../../../hooks/useT.ts'
import type { Text } from '../../../i18n/dictionary.ts'

interface FiguresProps {
  of: readonly { label: Text; value: ReactNode }[]
}

/** Numbers in a row, each with its caption. */
export function Figures({ of }: FiguresProps) {
  const text = useText()
  return (
    <dl className="set-figures">
      {of.map(({ label, value }) => (
        <div key={text(label)}>
          <dt>{text(label)}</dt>
          <dd dir="ltr">{value}</dd>
        </div>
      ))}
    </dl>
  )
}
