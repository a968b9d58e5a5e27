/**
 * The row of a table that answers for a model: the one with its key, else the longest key that the model's continues
 * after a dash. So "o3" answers for "o3-pro" and not for "o30".
 */
export function curatedMatch<Row>(key: string, table: Readonly<Record<string, Row>>): [string, Row] | null {
  let best: [string, Row] | null = null
  for (const entry of Object.entries(table))
    if ((key === entry[0] || key.startsWith(`${entry[0]}-`)) && entry[0].length > (best?.[0].length ?? 0))
      best = entry
  return best
}
