/*
 * Renders the small parts and checks what ends up on the page: texts, field values and marks.
 * `load` is a read at rest, and each list case overrides just the fields it is about. The Escape
 * test depends on its order: the outer layer, then the field, then focus, then the keys.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import type { Loaded } from '../../../hooks/useLoad.ts'
import { pushKeyLayer } from '../../../lib/keyLayers.ts'
import { Highlight } from '../../ui/Highlight.tsx'
import { ItemList } from './ItemList.tsx'
import { SearchField } from './SearchField.tsx'

const load = { data: null, error: null, loading: false, reload: vi.fn() }
// An empty list says `none` even with the filter `x`; `no match` is for a list that has items,
// none of which fit.
test.each<[string, Partial<Loaded<string[]>>, string, RegExp]>([
  ['it is being read', { loading: true }, '', /^$/],
  ['it cannot be read', { error: 'EACCES' }, '', /^EACCESRefresh$/],
  ['there is nothing', { data: [] }, 'x', /^none$/],
  ['nothing fits the filter', { data: ['oak'] }, 'x', /^no match$/],
  ['some fit', { data: ['oak', 'ash'] }, 'a', /^oakash$/],
  ['it cannot be read anew', { data: ['oak'], error: 'EACCES' }, '', /^EACCESRefreshoak$/],
])('a list says so when %s', (_, state, filter, text) => {
  const { container } = render(
    <ItemList
      of={{ ...load, ...state }}
      keeps={(item) => item.includes(filter)}
      empty="none"
      noMatch="no match"
    >
      {(item) => <li key={item}>{item}</li>}
    </ItemList>,
  )
  expect(container.textContent).toMatch(text)
})

/**
 * Holds the query for the field, and starts filled because an empty field lets Escape through.
 */
function Filter() {
  const [query, setQuery] = useState('lamp')
  return <SearchField label="Filter" value={query} onChange={setQuery} />
}

test('Escape first empties the field, then closes what it stands in', () => {
  const closed = vi.fn()
  const end = pushKeyLayer(({ key }) => {
    if (key === 'Escape') closed()
    return undefined
  })
  render(<Filter />)
  const field = screen.getByLabelText<HTMLInputElement>('Filter')
  // Focus turns on the field's key layer by way of state, so `act` has to flush it before the
  // first Escape.
  act(() => field.focus())
  fireEvent.keyDown(field, { key: 'Escape' })
  expect([field.value, closed.mock.calls.length]).toEqual(['', 0])
  fireEvent.keyDown(field, { key: 'Escape' })
  expect(closed).toHaveBeenCalledOnce()
  end()
})

// `a+b` stays unmarked, so the dot in the query is no wildcard.
test.each([
  ['a.b a+b A.B', 'a.b', false, ['a.b', 'A.B']],
  ['a.b a+b A.B', 'a.b', true, ['a.b']],
  ['مرحبا 😀', '😀', false, ['😀']],
  ['abc', '', false, []],
])('in %j, %j is marked (case: %s)', (text, query, caseSensitive, marked) => {
  const { container } = render(<Highlight {...{ text, query, caseSensitive }} />)
  expect(container.textContent).toBe(text)
  expect([...container.querySelectorAll('mark')].map((mark) => mark.textContent)).toEqual(marked)
})
