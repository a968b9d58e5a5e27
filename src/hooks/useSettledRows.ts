import { useEffect, useState } from 'react'
import type { ChatMessage } from '../../shared/session.ts'
import { useAppStore } from '../store/appStore.ts'

const EVERY_MS = 1000
const NONE: readonly ChatMessage[] = []

const openRows = (): readonly ChatMessage[] => useAppStore.getState().session?.messages ?? NONE

/**
 * The rows of the open conversation, for those who work through all of them: renewed when one is complete, and at most
 * once a second while an answer arrives piece by piece.
 */
export function useSettledRows(): readonly ChatMessage[] {
  const [rows, setRows] = useState(openRows)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let shown = openRows()
    const show = () => {
      clearTimeout(timer)
      timer = undefined
      shown = openRows()
      setRows(shown)
    }
    const end = useAppStore.subscribe(() => {
      const now = openRows()
      if (now === shown) return
      if (now.length !== shown.length || !now.at(-1)?.streaming) show()
      else timer ??= setTimeout(show, EVERY_MS)
    })
    show()
    return () => {
      clearTimeout(timer)
      end()
    }
  }, [])
  return rows
}
