import { useEffect, useRef, useState } from 'react'
import type { PreviewTarget } from '../../../shared/workspace/preview.ts'
import { useAppStore } from '../../store/appStore.ts'
import type { PreviewAutoTarget } from '../../store/state/workspace.ts'
import type { AppState } from '../../store/state.ts'
import { pickTarget } from './pickTarget.ts'
import { isServed } from './state.ts'
import { targetsIn } from './useTargets.ts'

interface AgentPreview {
  /** The agent has something to show, and nobody has put the word of it away yet. */
  isNews: boolean
  /** Its development server. The script may be the run's own work, so only the user starts it. */
  offer: PreviewTarget | null
  dismiss(): void
}

const NEWS_MS = 7000

/** Follows what the agent wants to show. */
export function useAgentPreview(
  show: (target: PreviewTarget) => void,
  bringForward: () => void,
): AgentPreview {
  const request = useAppStore(requestForHere)
  const isRunning = useAppStore((s) => s.previewStatus?.dev.running === true)
  const [offer, setOffer] = useState<PreviewTarget | null>(null)
  const [dismissed, setDismissed] = useState(0)
  const handled = useRef(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is followed once
  useEffect(() => {
    if (!request || request.seq === handled.current) return
    handled.current = request.seq
    setOffer(null)
    bringForward()
    if (request.isServed || isShown()) return
    let isOver = false
    void targetsIn(useAppStore.getState().workspace).then((targets) => {
      // The servers may have answered meanwhile.
      if (isOver || isShown()) return
      const picked = pickTarget(request, targets)
      if (picked?.kind === 'dev') setOffer(picked)
      else if (picked) show(picked)
      else void useAppStore.getState().startStaticPreview(request.dir)
    })
    return () => {
      isOver = true
    }
  }, [request])

  useEffect(() => {
    if (isRunning) setOffer(null)
  }, [isRunning])

  useEffect(() => {
    if (!request || offer) return
    const timer = setTimeout(() => setDismissed(request.seq), NEWS_MS)
    return () => clearTimeout(timer)
  }, [request, offer])

  return {
    isNews: request !== null && request.seq !== dismissed,
    offer,
    dismiss() {
      setOffer(null)
      setDismissed(request?.seq ?? 0)
    },
  }
}

/** What was built in another folder is of no interest in this one. */
const requestForHere = ({ previewAuto, workspace }: AppState): PreviewAutoTarget | null =>
  previewAuto?.ws && workspace && previewAuto.ws !== workspace ? null : previewAuto

function isShown(): boolean {
  const { previewUrl, previewStatus } = useAppStore.getState()
  return isServed(previewUrl, previewStatus)
}
