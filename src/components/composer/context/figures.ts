import {
  addEstimatedTokens,
  contextPercent,
  type UsageSource,
  usageSource,
  usageTotalTokens,
} from '../../../lib/usage.ts'
import type { AppStore } from '../../../store/appStore.ts'

export interface ContextFigures {
  /** In tokens, with what is being streamed. */
  fill: number
  /** 0 when nobody knows. */
  window: number
  isWindowEstimated: boolean
  /** Null without a window to compare with. */
  percent: number | null
  isStreaming: boolean
  /** The fill, or what it is compared with, is an estimate. */
  isApproximate: boolean
  source: UsageSource
}

/** How full the model's context window is. */
export function contextFigures(store: AppStore): ContextFigures {
  const { lastTurnUsage, ctxWindow, ctxWindowEstimated, running, liveStreamChars, settings } = store
  const used = usageTotalTokens(lastTurnUsage)
  const isStreaming = running && liveStreamChars > 0
  const script = settings.language === 'ar' ? 'arabic' : 'latin'
  const fill = isStreaming ? addEstimatedTokens(used, liveStreamChars, script) : used
  return {
    fill,
    window: ctxWindow,
    isWindowEstimated: ctxWindowEstimated,
    percent: contextPercent(fill, ctxWindow, ctxWindowEstimated) ?? null,
    isStreaming,
    isApproximate: isStreaming || ctxWindowEstimated || lastTurnUsage?.estimated === true,
    source: usageSource(lastTurnUsage),
  }
}
