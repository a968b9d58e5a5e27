export type Change = 'ctx' | 'del' | 'add'

/**
 * Walks along a longest common subsequence of both lists. Where both ways are equally good the deletion comes first:
 * a changed region first shows all that went, then all that came.
 */
export function align(
  before: readonly string[],
  after: readonly string[],
  emit: (change: Change, text: string) => void,
) {
  const width = after.length + 1
  // How long the common subsequence from here to the end is.
  const common = new Uint32Array((before.length + 1) * width)
  const at = (i: number, j: number): number => common[i * width + j] ?? 0
  for (let i = before.length - 1; i >= 0; i--) {
    for (let j = after.length - 1; j >= 0; j--) {
      common[i * width + j] =
        before[i] === after[j] ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1))
    }
  }
  let i = 0
  let j = 0
  while (i < before.length || j < after.length) {
    const old = before[i]
    const fresh = after[j]
    if (old !== undefined && old === fresh) {
      emit('ctx', old)
      i += 1
      j += 1
    } else if (old !== undefined && (fresh === undefined || at(i + 1, j) >= at(i, j + 1))) {
      emit('del', old)
      i += 1
    } else if (fresh !== undefined) {
      emit('add', fresh)
      j += 1
    }
  }
}
