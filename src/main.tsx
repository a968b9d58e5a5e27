/*
 * Starts the page: error logging first, then either a demo screen named in the address or the real
 * app.
 */
import { createRoot } from 'react-dom/client'
import { logPageError } from './boot/logPageError.ts'
import { installShortcutDispatcher } from './commands/bindings.ts'
import { AppErrorBoundary } from './components/shell/AppErrorBoundary.tsx'
import { AppShell } from './components/shell/AppShell.tsx'
import { useAppStore } from './store/appStore.ts'

// Some error events carry no error object, so the message stands in.
addEventListener('error', (event) => logPageError('window.onerror', event.error ?? event.message))
addEventListener('unhandledrejection', (event) => logPageError('unhandledrejection', event.reason))

function mount(): void {
  const root = document.getElementById('root')
  if (!root) return
  // Comes after the check for the root, so a page without one gets no shortcuts either.
  installShortcutDispatcher()
  createRoot(root).render(
    <AppErrorBoundary>
      <AppShell />
    </AppErrorBoundary>,
  )
  document.documentElement.dataset.appMounted = '1'
  document.getElementById('boot')?.remove()
}

const address = new URLSearchParams(location.search)
const screen = address.get('screen')
if (screen) {
  // The demo is loaded only on request and receives `mount` to call itself; the store's `init` is
  // not called on this path.
  void import('./boot/demo.ts').then(({ showDemo }) => showDemo(screen, address.get('lang') ?? 'en', mount))
} else {
  mount()
  void useAppStore.getState().init()
}
