/** A branch, tag or commit as somebody has named it; null for what git could take for an option or a range. */
export function safeRef(given: string): string | null {
  const ref = given.trim()
  return REF.test(ref) ? ref : null
}

const REF = /^(?!-)(?!.*\.\.)[\w./-]{1,120}$/
