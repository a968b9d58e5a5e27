/*
 * Makes a one-sheet Excel workbook from a text: a failure of gridOf is returned as it is, one of
 * workbook rejects.
 */
import { gridOf } from './grid.ts'
import { workbook } from './workbook.ts'

/** One sheet of what a text holds. */
export async function textWorkbook(
  text: string,
): Promise<{ ok: true; bytes: Uint8Array } | { ok: false; error: string }> {
  const grid = gridOf(text)
  if (!grid.ok) return grid
  return { ok: true, bytes: await workbook({ sheets: [{ name: 'Sheet1', rows: grid.rows }] }) }
}
