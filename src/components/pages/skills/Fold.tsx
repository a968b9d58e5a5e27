import { ChevronDown } from 'lucide-react'
import { type ReactNode, useState } from 'react'

/** Something that is there once it is asked for. What it has loaded stays while it is folded. */
export function Fold({ icon, title, children }: { icon: ReactNode; title: string; children: ReactNode }) {
  const [state, setState] = useState<'untouched' | 'open' | 'folded'>('untouched')
  const isOpen = state === 'open'
  return (
    <section className="skill-fold" aria-label={title}>
      <button type="button" aria-expanded={isOpen} onClick={() => setState(isOpen ? 'folded' : 'open')}>
        {icon}
        <span>{title}</span>
        <ChevronDown size={15} aria-hidden />
      </button>
      {state !== 'untouched' && (
        <div className="skill-fold-body" hidden={!isOpen}>
          {children}
        </div>
      )}
    </section>
  )
}
