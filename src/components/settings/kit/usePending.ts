import { type KeyboardEvent, useState } from 'react'

interface Pending {
  /** What the field shows. */
  text: string
  /** What was typed, or null when nothing was since the field got the focus. */
  typed: string | null
  type(text: string): void
  /** The field follows the value again. */
  settle(): void
}

/** The text of a field while someone types in it: the value may change meanwhile and must not get in the way. */
export function usePending(value: string): Pending {
  const [typed, setTyped] = useState<string | null>(null)
  return { text: typed ?? value, typed, type: setTyped, settle: () => setTyped(null) }
}

/** Keys that were pressed in a field are text, and no shortcut of the screen around it. */
export const keepKeys = (event: KeyboardEvent): void => event.stopPropagation()
