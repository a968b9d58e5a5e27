/*
 * Reads the library over the bridge and keeps the list fresh while the agent works. Agent events
 * restart a timer, and when it runs out it calls the reload of useLoad, which goes through
 * readLibrary again. A failed read is thrown on as a message in the user's language.
 */
import { useEffect } from 'react'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { LibraryItem } from '../../../../shared/learned/library.ts'
import { type Loaded, useLoad } from '../../../hooks/useLoad.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeSubscribe } from '../../../store/bridge.ts'
import { libraryLoadError } from './errors.ts'

const QUIET_MS = 400

/** The files of the library, read again when the agent has paused after a tool. */
export function useLibrary(): Loaded<LibraryItem[]> {
  const list = useLoad(readLibrary, [])
  const { reload } = list
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const end = bridgeSubscribe('onAgentEvent', ({ type }) => {
      if (type !== 'tool_result' && type !== 'turn_end') return
      clearTimeout(timer)
      // A burst of events costs one read, 400 ms after the last of them.
      timer = setTimeout(reload, QUIET_MS)
    })
    return () => {
      // Without both steps a pending timer or a late event could still reload after the page has
      // gone.
      end()
      clearTimeout(timer)
    }
  }, [reload])
  return list
}

async function readLibrary(): Promise<LibraryItem[]> {
  try {
    const items: unknown = await ask('libraryList')
    if (!Array.isArray(items)) throw new Error('invalid library response')
    // Malformed entries are dropped one by one; the rest of the list still shows.
    return items.filter(isItem)
  } catch (error) {
    throw new Error(libraryLoadError(error, useAppStore.getState().settings.language))
  }
}

const isItem = (item: unknown): item is LibraryItem =>
  isRecord(item) &&
  typeof item.id === 'string' &&
  typeof item.title === 'string' &&
  typeof item.path === 'string'
