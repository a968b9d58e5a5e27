// In front of the store, which takes its bridge when it is loaded.
import './fakeBridge.ts'
import './allTexts.ts'

import { cleanup, configure } from '@testing-library/react'
import { afterEach } from 'vitest'
import { useToasts } from '../../../src/lib/toasts.ts'
import { useAppStore } from '../../../src/store/appStore.ts'
import { useDraft } from '../../../src/store/conversation/draft.ts'
import { openGate } from '../../../src/store/run/gate.ts'
import { startRunRecord } from '../../../src/store/run/record.ts'
import { flushStream } from '../../../src/store/run/stream.ts'
import { stopWatchdog } from '../../../src/store/run/watchdog.ts'
import { fakeBridge } from './fakeBridge.ts'

// A second is little on a busy machine, and nobody waits longer than it takes.
configure({ asyncUtilTimeout: 15_000 })

// jsdom lays nothing out, so it lacks what tells of it.
window.matchMedia ??= (media) => Object.assign(new EventTarget(), { media, matches: false }) as MediaQueryList
window.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
// Browsers answer with a promise, which an effect must not hand on as its clean-up.
Element.prototype.scrollTo ??= async () => {}
Element.prototype.scrollIntoView ??= async () => {}

afterEach(() => {
  cleanup()
  document.body.replaceChildren()
  // A window that was Arabic leaves its direction, and arrow keys lead the other way in the next file.
  document.documentElement.removeAttribute('dir')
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
  useDraft.setState(useDraft.getInitialState(), true)
})
