/** Does the work at once, and once more when it was asked for meanwhile, however often. */
export function coalesced(work: () => Promise<void>): () => Promise<void> {
  let asked = false
  let busy = false
  return async () => {
    asked = true
    if (busy) return
    busy = true
    while (asked) {
      asked = false
      await work()
    }
    busy = false
  }
}
