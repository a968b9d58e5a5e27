const COMPACT_TRIGGER_RATIO = 0.9

/** The fill at which a conversation is compacted; 0 where the window is unknown, and then it never is. */
export function compactionThresholdTokens(window: number): number {
  return Number.isFinite(window) && window > 0 ? Math.floor(window * COMPACT_TRIGGER_RATIO) : 0
}

export function isCompactionEligible(fill: number, window: number): boolean {
  const threshold = compactionThresholdTokens(window)
  return threshold > 0 && fill >= threshold
}
