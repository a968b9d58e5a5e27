/** "980", "1.2k", "250.0k". */
export const formatTokens = (tokens: number): string =>
  tokens < 1000 ? String(tokens) : `${(tokens / 1000).toFixed(1)}k`
