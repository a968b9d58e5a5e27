interface HighlightProps {
  text: string
  /** What was searched for. */
  query: string
  caseSensitive?: boolean
}

/** A text in which every place that was searched for is marked. */
export function Highlight({ text, query, caseSensitive = false }: HighlightProps) {
  if (!query) return text
  const plain = query.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  // Split at what is found, the found pieces stand at every second place.
  const pieces = text.split(new RegExp(`(${plain})`, caseSensitive ? 'u' : 'iu'))
  // biome-ignore lint/suspicious/noArrayIndexKey: the place is all that tells the pieces apart
  return pieces.map((piece, at) => (at % 2 === 1 ? <mark key={at}>{piece}</mark> : piece))
}
