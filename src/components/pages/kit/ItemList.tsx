import { RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Loaded } from '../../../hooks/useLoad.ts'
import { useText } from '../../../hooks/useT.ts'
import type { Text } from '../../../i18n/dictionary.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { type RowLayout, Rows } from './Rows.tsx'

interface ItemListProps<T> {
  of: Loaded<readonly T[]>
  /** Whether the user's filter leaves the item. */
  keeps?: (item: T) => boolean
  /** Said when there is nothing at all. */
  empty: ReactNode
  /** Said when the filter leaves nothing. */
  noMatch?: ReactNode
  /** For a list that may be long: only the rows in view are drawn. */
  rows?: RowLayout<T>
  /** The row, with its key; of a long list, what stands in the row. Without `rows`, every row is active. */
  children: (item: T, isActive: boolean) => ReactNode
}

/** What was loaded, row by row, or why there is none. A list that could not be read anew stays, below the reason. */
export function ItemList<T>({ of, keeps = () => true, empty, noMatch, rows, children }: ItemListProps<T>) {
  const { data, error, reload } = of
  const failure = error !== null && <LoadFailure error={error} onRefresh={reload} />
  if (!data)
    return (
      failure || (
        <div className="list-waiting">
          <Spinner size={18} />
        </div>
      )
    )
  const kept = data.filter(keeps)
  return (
    <>
      {failure}
      {data.length === 0 ? (
        <EmptyState sub={empty} />
      ) : kept.length === 0 ? (
        <EmptyState sub={noMatch} />
      ) : rows ? (
        <Rows {...rows} items={kept}>
          {children}
        </Rows>
      ) : (
        <ul className="item-list">{kept.map((item) => children(item, true))}</ul>
      )}
    </>
  )
}

const REFRESH = { en: 'Refresh', ar: 'تحديث' }

interface LoadFailureProps {
  error: string
  onRefresh: () => void
  /** What the button says. */
  action?: Text
}

/** Why something could not be read, with another try. */
export function LoadFailure({ error, onRefresh, action = REFRESH }: LoadFailureProps) {
  const text = useText()
  return (
    <div className="list-failure" role="alert">
      <span dir="auto">{error}</span>
      <Button onClick={onRefresh}>
        <RefreshCw size={13} aria-hidden />
        {text(action)}
      </Button>
    </div>
  )
}
