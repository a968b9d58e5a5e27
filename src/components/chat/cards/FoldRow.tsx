import { ChevronRight } from 'lucide-react'
import { type ReactNode, useState } from 'react'

interface FoldRowProps {
  tone: 'ok' | 'bad' | 'warn' | 'neutral'
  head: ReactNode
  /** The tooltip, while the row is closed and while it is open. */
  hints?: [string, string]
  children: ReactNode
}

/** One line that opens to what stands behind it. */
export function FoldRow({ tone, head, hints, children }: FoldRowProps) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div className={`frame fold-${tone}`}>
      <button
        type="button"
        className="fold-head"
        aria-expanded={isOpen}
        title={hints?.[isOpen ? 1 : 0]}
        onClick={() => setIsOpen(!isOpen)}
      >
        {head}
        <ChevronRight size={12} aria-hidden className="caret" />
      </button>
      {isOpen && children}
    </div>
  )
}
