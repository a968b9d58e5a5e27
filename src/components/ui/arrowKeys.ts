import type { KeyboardEvent } from 'react'

/**
 * Moves the focus among the buttons of the element that hears the event: with the arrows, the way they point in either
 * direction of writing, and to both ends with Home and End. Gives back the button that has it now.
 */
export function moveByArrow(
  event: KeyboardEvent<HTMLElement>,
  { isRound = true, among = 'button:not(:disabled)' } = {},
): HTMLButtonElement | undefined {
  const group = event.currentTarget
  const buttons = [...group.querySelectorAll<HTMLButtonElement>(among)]
  const focused = buttons.indexOf(document.activeElement as HTMLButtonElement)
  const place = placeAfter(event.key, focused, buttons.length, isRightToLeft(group))
  if (place === null) return undefined
  const next = isRound ? buttons.at(place % buttons.length) : buttons[place]
  event.preventDefault()
  next?.focus()
  return next
}

/** May lie beyond either end. Null for a key that moves nothing. */
function placeAfter(key: string, place: number, count: number, isMirrored: boolean): number | null {
  if (key === 'Home') return 0
  if (key === 'End') return count - 1
  if (key === 'ArrowDown' || key === (isMirrored ? 'ArrowLeft' : 'ArrowRight')) return place + 1
  if (key === 'ArrowUp' || key === (isMirrored ? 'ArrowRight' : 'ArrowLeft')) return Math.max(place, 0) - 1
  return null
}

export const isRightToLeft = (element: HTMLElement): boolean => getComputedStyle(element).direction === 'rtl'
