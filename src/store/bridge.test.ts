/*
 * Checks what the request helpers and the subscription helper do when a bridge member is absent,
 * rejects or answers, on a fake bridge whose members change between the calls.
 */
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../test/support/page/fakeBridge.ts'
import { ask, bridgeCall, bridgeCallOr, bridgeProbe, bridgeSubscribe } from './bridge.ts'

test('a member that is missing or refuses gives no answer, and `ask` says why', async () => {
  expect(await bridgeCall('homeDir')).toBe(null)
  fakeBridge.answer({ homeDir: () => Promise.reject(new Error('EACCES')) })
  expect(await bridgeCall('homeDir')).toBe(null)
  expect(await bridgeCallOr('homeDir', '/')).toBe('/')
  expect(await bridgeProbe('homeDir')).toEqual({ called: false })
  await expect(ask('homeDir')).rejects.toThrow('EACCES')
  fakeBridge.answer({ homeDir: () => null })
  // A null from the main half is an answer too. `bridgeCall` gives null for this case and for a
  // failure, so `called` is what tells them apart.
  expect(await bridgeProbe('homeDir')).toEqual({ called: true, value: null })
})

test('a subscription can always be ended', () => {
  const hear = vi.fn()
  const end = bridgeSubscribe('onMenu', hear)
  fakeBridge.push('onMenu', 'palette')
  end()
  fakeBridge.push('onMenu', 'palette')
  expect(hear).toHaveBeenCalledExactlyOnceWith('palette')
  fakeBridge.answer({ onMenu: undefined })
  bridgeSubscribe('onMenu', hear)()
})
