// In front of the store, which takes its bridge when it is loaded.
import './fakeBridge.ts'

import { cleanup } from '@testing-library/react'
import { afterEach } from 'vitest'
import { useAppStore } from '../../../src/store/appStore.ts'
import { fakeBridge } from './fakeBridge.ts'

afterEach(() => {
  cleanup()
  document.body.replaceChildren()
  localStorage.clear()
  fakeBridge.reset()
  useAppStore.setState(useAppStore.getInitialState(), true)
})
