import { createRoot } from 'react-dom/client'
import { logPageError } from './boot/logPageError.ts'
import { AppErrorBoundary } from './components/shell/AppErrorBoundary.tsx'
import { AppShell } from './components/shell/AppShell.tsx'
import { useAppStore } from './store/appStore.ts'

addEventListener('error', (event) => logPageError('window.onerror', event.error ?? event.message))
addEventListener('unhandledrejection', (event) => logPageError('unhandledrejection', event.reason))

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <AppErrorBoundary>
      <AppShell />
    </AppErrorBoundary>,
  )
  document.documentElement.dataset.appMounted = '1'
  document.getElementById('boot')?.remove()
}
void useAppStore.getState().init()
