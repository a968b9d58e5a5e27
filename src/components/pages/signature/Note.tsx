import type { ReactNode } from 'react'
import { Stamp } from '../../ui/marks.tsx'

/** What an instrument rests on, with the code that the records give it. */
export const Note = ({ children, code }: { children: ReactNode; code?: string }) => (
  <p className="signature-note">
    {children}
    {code && (
      <Stamp dir="ltr" className="signature-code">
        {code}
      </Stamp>
    )}
  </p>
)
