import { isRecord } from '../../../../shared/base/isRecord.ts'

/** The rows in a list that came from outside; of those with one id only the first. */
export function uniqueRows<Row extends { id: string }>(
  elements: readonly unknown[],
  rowOf: (element: Record<string, unknown>) => Row | null,
): Row[] {
  const rows = new Map<string, Row>()
  for (const element of elements.filter(isRecord)) {
    const row = rowOf(element)
    if (row && !rows.has(row.id)) rows.set(row.id, row)
  }
  return [...rows.values()]
}

/** A number above 0, also where it was written as text. */
export function positiveNumber(value: unknown): number | null {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0
  return Number.isFinite(number) && number > 0 ? number : null
}
