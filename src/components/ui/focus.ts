const FOCUSABLE = [
  'button:not(:disabled)',
  '[href]',
  'input:not(:disabled)',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[tabindex]:not([tabindex="-1"])',
].join()

/**
 * Keeps Tab inside the panel: moves the focus where it would leave, or where it is outside already. False when the
 * browser may do its own move.
 */
export function moveFocusWithin(panel: HTMLElement, { target, shiftKey }: KeyboardEvent): boolean {
  // In a code editor, Tab indents.
  if (target instanceof Element && target.closest('.monaco-editor')) return false
  const focused = document.activeElement
  const stops = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => (element.tabIndex >= 0 && element.offsetParent !== null) || element === focused,
  )
  const [first, last] = [stops.at(0), stops.at(-1)]
  if (!first || !last) return false
  const outside = !panel.contains(focused)
  const leaves = shiftKey ? focused === first || focused === panel : focused === last
  if (!outside && !leaves) return false
  const next = shiftKey ? last : first
  next.focus()
  return true
}
