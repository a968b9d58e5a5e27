import { useEffect } from 'react'
import { useAppStore } from '../store/appStore.ts'
import { bridgeCall } from '../store/bridge.ts'

/** By then the list of models may have come, which knows the size. */
const AGAIN_MS = 1500

/** Keeps the store's size of the context window in step with the chosen model. */
export function useContextWindow(): void {
  const model = useAppStore((s) => s.settings.model.model)
  useEffect(() => {
    let current = true
    let timer: ReturnType<typeof setTimeout> | undefined
    /** What is known of this model's window. Nothing of the last one's counts. */
    let known: 'nothing' | 'estimate' | 'size' = 'nothing'

    async function ask(again = true): Promise<void> {
      const info = await bridgeCall('modelInfo', model)
      if (!current) return
      const isEstimated = info?.ctxEstimated === true
      const size = Math.max(0, info?.contextWindow ?? 0)
      if (known === 'nothing' || (size > 0 && !(known === 'size' && isEstimated))) {
        if (size > 0) known = isEstimated ? 'estimate' : 'size'
        useAppStore.getState().setCtxWindow(size)
        useAppStore.getState().setCtxWindowEstimated(isEstimated)
      }
      if (isEstimated && again) {
        clearTimeout(timer)
        timer = setTimeout(() => void ask(false), AGAIN_MS)
      }
    }

    const look = () => void (document.visibilityState === 'visible' && ask())
    void ask()
    addEventListener('focus', look)
    document.addEventListener('visibilitychange', look)
    return () => {
      current = false
      clearTimeout(timer)
      removeEventListener('focus', look)
      document.removeEventListener('visibilitychange', look)
    }
  }, [model])
}
