/** Whether a text tells of a test that failed before it tells of one that passed. Only the first of each counts. */
export function parseRedGreen(finalText: string): { compliant: boolean } {
  const red = firstIndex(finalText, FAILING)
  const green = firstIndex(finalText, PASSING)
  return { compliant: red !== -1 && green !== -1 && red < green }
}

function firstIndex(text: string, patterns: readonly RegExp[]): number {
  const found = patterns.map((pattern) => text.search(pattern)).filter((index) => index !== -1)
  return found.length > 0 ? Math.min(...found) : -1
}

const FAILING = [
  /\bFAIL(?:ED|ING|S)?\b/i,
  /\bexpect(?:ed|s)?\s+(?:it\s+)?(?:to\s+)?fail/i,
  /\bfails\s+as\s+expected/i,
  /\bnon-?zero\s+exit/i,
  /\bexit(?:\s+code)?\s*[:=]?\s*[1-9]\d*\b/i,
]
const PASSING = [
  /\bPASS(?:ED|ING|ES)?\b/i,
  /\b(?:tests?|suite)\s+(?:is|are|all)\s+green\b/i,
  /\ball\s+green\b/i,
  /\ball\s+tests?\s+pass/i,
  /\bexit(?:\s+code)?\s*[:=]?\s*0\b/i,
  /[✓✔]/,
]
