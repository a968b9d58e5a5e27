/*
 * Finds the targets of the open workspace, by itself when the setting allows it or when somebody
 * asks. `targetsIn` does the search and can also be called without the hook, as `useAgentPreview`
 * does.
 */
import { useRef } from 'react'
import { fields } from '../../../shared/settings/fields.ts'
import type { PreviewTarget } from '../../../shared/workspace/preview.ts'
import { useField } from '../../hooks/useField.ts'
import { useLoad } from '../../hooks/useLoad.ts'
import { useAppStore } from '../../store/appStore.ts'
import { bridgeCall } from '../../store/bridge.ts'
import { previewTargets } from './pickTarget.ts'

export interface Targets {
  list: readonly PreviewTarget[]
  isDetecting: boolean
  /** Looks again, also for those who don't want it done by itself. */
  detect(): void
}

/**
 * Without an open workspace the bridge isn't asked at all.
 */
export const targetsIn = async (workspace: string): Promise<PreviewTarget[]> =>
  workspace ? previewTargets(await bridgeCall('previewTargets', workspace)) : []

/** What the open workspace has to look at. */
export function useTargets(): Targets {
  const workspace = useAppStore((s) => s.workspace)
  const [isAutomatic] = useField(fields.autoDetect)
  // A ref, since the load has to see the request at once and no render is needed for it.
  const isAsked = useRef(false)
  const { data, loading, reload } = useLoad(async () => {
    const isWanted = isAutomatic || isAsked.current
    // One request counts for one search. Left standing, it would make the next workspace be
    // searched although detection is off.
    isAsked.current = false
    return isWanted ? targetsIn(workspace) : []
  }, [workspace])
  return {
    list: data ?? [],
    isDetecting: loading,
    detect() {
      // The mark must be set before the reload, which reads it.
      isAsked.current = true
      reload()
    },
  }
}
