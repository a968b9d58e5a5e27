const MAX_WORDS = 10

/** Too common to say what a text is about. Shorter words are never looked at. */
const STOPWORDS = new Set(
  `about after also because been before being code could does done file files from have into just like made make mine
  need only over please should some such than that them then there these they this very want well were what when where
  which while will with work works would your`.split(/\s+/),
)

/** The words that a text uses most, in one line. */
export function extractKeywords(text: string): string {
  const counts = new Map<string, number>()
  for (const [found] of text.matchAll(/[A-Za-z][\w-]{3,}/g)) {
    const word = found.toLowerCase()
    if (!STOPWORDS.has(word)) counts.set(word, (counts.get(word) ?? 0) + 1)
  }
  const ranked = [...counts].sort(([, a], [, b]) => b - a)
  return ranked
    .slice(0, MAX_WORDS)
    .map(([word]) => word)
    .join(', ')
}
