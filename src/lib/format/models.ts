/** "200K", "1.05M" */
export function formatContextWindow(tokens: number): string {
  if (tokens >= 1_000_000) return `${rounded(tokens / 1_000_000)}M`
  return tokens >= 1000 ? `${Math.round(tokens / 1000)}K` : String(tokens)
}

/** Two decimals at most; a price below a dollar keeps all of its own. */
export const formatPricePerMillion = (dollars: number): string =>
  String(dollars >= 1 ? rounded(dollars) : dollars)

const rounded = (value: number): number => Number(value.toFixed(2))
