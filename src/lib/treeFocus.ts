// The rows of a tree are elements of the role "treeitem". Each names its path in `data-path`, and its depth in `aria-level`.

type Report = (path: string) => void

/** All rows of the tree that this one stands in, from the top. */
const treeItemsOf = (row: Element): HTMLElement[] => [
  ...(row.closest('[role="tree"]')?.querySelectorAll<HTMLElement>('[role="treeitem"]') ?? []),
]

/** Moves the focus so many rows down, or up. At either end it stays. */
export function moveTreeFocus(row: HTMLElement, step: 1 | -1, report: Report): void {
  const rows = treeItemsOf(row)
  focusRow(rows[rows.indexOf(row) + step], report)
}

/** Moves the focus to the folder that the row lies in. */
export function focusParentItem(row: HTMLElement, report: Report): void {
  const rows = treeItemsOf(row)
  const above = rows.slice(0, Math.max(0, rows.indexOf(row)))
  focusRow(
    above.findLast((other) => levelOf(other) < levelOf(row)),
    report,
  )
}

const levelOf = (row: Element): number => Number(row.getAttribute('aria-level')) || 1

function focusRow(row: HTMLElement | undefined, report: Report): void {
  if (!row) return
  row.focus()
  report(row.dataset.path ?? '')
}
