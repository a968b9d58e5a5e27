import { useState } from 'react'
import { useWindowEvent } from '../../../lib/windowEvents.ts'

/** True while a conversation is being read from the disk. */
export function useSessionLoading(): boolean {
  const [isLoading, setIsLoading] = useState(false)
  useWindowEvent('varova:session-loading', () => setIsLoading(true))
  useWindowEvent('varova:session-loaded', () => setIsLoading(false))
  return isLoading
}
