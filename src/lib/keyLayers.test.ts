/*
 * Sends keydown events through the stack of layers and counts who hears them, to pin what each
 * verdict does and that removal follows no order. The stack is shared by the module, so each test
 * removes all it pushed before the next one starts.
 */
import { fireEvent } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { type KeyLayer, pushKeyLayer } from './keyLayers.ts'

const layerThat = (verdict: ReturnType<KeyLayer>) => vi.fn<KeyLayer>(() => verdict)

test.each([
  ['take', 'nobody else', [1, 0, 0]],
  ['leave', 'the page alone', [1, 0, 1]],
  [undefined, 'all', [1, 1, 1]],
] as const)('when the top layer says %s, %s hears of the key after it', (verdict, _, heard) => {
  const [top, below, page] = [layerThat(verdict), layerThat(undefined), vi.fn()]
  const remove = [pushKeyLayer(below), pushKeyLayer(top)]
  // Listens in the bubbling phase, after the capturing listener of the layers has had its say.
  addEventListener('keydown', page)
  const passed = fireEvent.keyDown(document.body, { key: 'Escape' })
  expect([top, below, page].map((one) => one.mock.calls.length)).toEqual(heard)
  // fireEvent gives false once the default was prevented, which only “take” does.
  expect(passed).toBe(verdict !== 'take')
  removeEventListener('keydown', page)
  for (const one of remove) one()
})

test('layers may go in any order', () => {
  const [first, second] = [layerThat('take'), layerThat('take')]
  const removeFirst = pushKeyLayer(first)
  const removeSecond = pushKeyLayer(second)
  removeFirst()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  // Now the stack is empty, so the next Escape reaches neither layer and second stays at one call.
  removeSecond()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(first).not.toHaveBeenCalled()
  expect(second).toHaveBeenCalledOnce()
})
