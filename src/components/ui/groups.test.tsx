/*
 * Checks how a group of buttons moves the focus: in a segmented control an arrow also chooses, in
 * a menu it only moves. Keys are sent to the focused element, so the steps of a test build on each
 * other and their order matters.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { Menu, MenuItem } from './Menu.tsx'
import { SegmentedControl } from './SegmentedControl.tsx'

const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })

/**
 * Begins with null, which is none of the options, so nothing is checked and the first segment is
 * the stop for Tab.
 */
function Sizes() {
  const [size, setSize] = useState<string | null>(null)
  const options = ['S', 'M', 'L'].map((value) => ({ value, label: value }))
  return <SegmentedControl value={size} options={options} onChange={setSize} ariaLabel="Size" />
}

// Each pair is a key and the segment it must lead to, counted from S. In ltr, ArrowRight on L
// gives place 3, and 3 % 3 is S again; ArrowLeft on S gives -1, which `at` reads as L. In rtl only
// the horizontal arrows change sides.
test.each([
  ['ltr', ['ArrowRight', 'M'], ['ArrowDown', 'L'], ['ArrowRight', 'S'], ['ArrowLeft', 'L'], ['Home', 'S']],
  ['rtl', ['ArrowLeft', 'M'], ['ArrowDown', 'L'], ['ArrowLeft', 'S'], ['ArrowRight', 'L'], ['Home', 'S']],
])('in a page that runs %s, the arrow keys choose a segment', (direction, ...steps) => {
  vi.spyOn(window, 'getComputedStyle').mockReturnValue({ direction } as CSSStyleDeclaration)
  render(<Sizes />)
  // `hidden` spares the query its check of visibility, which would go by the replaced styles.
  const segments = screen.getAllByRole('radio', { hidden: true })
  expect(segments.map(({ tabIndex }) => tabIndex)).toEqual([0, -1, -1])
  segments[0]?.focus()
  for (const [key = '', chosen] of steps) {
    press(key)
    const checked = segments.filter((segment) => segment.getAttribute('aria-checked') === 'true')
    expect(checked.map(({ textContent }) => textContent)).toEqual([chosen])
    expect(document.activeElement).toBe(checked[0])
    expect(checked[0]?.tabIndex).toBe(0)
  }
})

test('a menu takes the focus and gives it back, whether something was chosen or not', () => {
  const chosen = vi.fn()
  render(
    <>
      <Menu
        label="More"
        button={(isOpen, toggle) => (
          <button type="button" aria-expanded={isOpen} onClick={toggle}>
            open
          </button>
        )}
      >
        <MenuItem icon={null} onClick={undefined}>
          off
        </MenuItem>
        <MenuItem icon={null} onClick={() => chosen(document.activeElement?.textContent)}>
          one
        </MenuItem>
        <MenuItem icon={null} onClick={() => chosen('two')}>
          two
        </MenuItem>
      </Menu>
      <button type="button">beside it</button>
    </>,
  )
  const button = screen.getByText('open')
  const focused = () => document.activeElement?.textContent
  fireEvent.click(button)
  // The first item has no `onClick` and is passed over.
  expect(focused()).toBe('one')
  press('ArrowDown')
  expect(focused()).toBe('two')
  press('Escape')
  expect([screen.queryByRole('menu'), focused()]).toEqual([null, 'open'])

  fireEvent.click(button)
  fireEvent.click(screen.getByText('one'))
  // The item noted who had the focus while its handler ran: the menu had given it back to its
  // button before that.
  expect(chosen.mock.calls).toEqual([['open']])
  expect(screen.queryByRole('menu')).toBeNull()

  fireEvent.click(button)
  fireEvent.pointerDown(document.body)
  expect(screen.queryByRole('menu')).toBeNull()

  fireEvent.click(button)
  // Focusing an element directly sets state through the `focusin` listener, so it needs its own
  // `act`.
  act(() => screen.getByText('beside it').focus())
  expect(screen.queryByRole('menu')).toBeNull()
})
