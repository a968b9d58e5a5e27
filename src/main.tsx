import { createRoot } from 'react-dom/client'
import { APP_VERSION } from '../shared/version.ts'

const root = document.getElementById('root')
if (root) createRoot(root).render(<main>VAVEDI {APP_VERSION}</main>)
document.documentElement.dataset.appMounted = '1'
