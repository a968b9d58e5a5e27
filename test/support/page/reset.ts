// In front of the store, which takes its bridge when it is loaded.
import './fakeBridge.ts'

import { cleanup } from '@testing-library/react'
import { afterEach } from 'vitest'
import { useToasts } from '../../../src/lib/toasts.ts'
import { useAppStore } from '../../../src/store/appStore.ts'
import { openGate } from '../../../src/store/run/gate.ts'
import { startRunRecord } from '../../../src/store/run/record.ts'
import { flushStream } from '../../../src/store/run/stream.ts'
import { stopWatchdog } from '../../../src/store/run/watchdog.ts'
import { fakeBridge } from './fakeBridge.ts'

afterEach(() => {
  cleanup()
  document.body.replaceChildren()
  localStorage.clear()
  // What the store keeps beside itself.
  flushStream()
  stopWatchdog()
  openGate()
  startRunRecord(0)
  useAppStore.getState().flushUsageSave()
  fakeBridge.reset()
  useAppStore.setState(useAppStore.getInitialState(), true)
  useToasts.setState([], true)
})
