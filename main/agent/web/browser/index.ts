import type { ToolExecutor } from '../../toolkit/context.ts'
import { browserDownload } from './download.ts'
import { browserConsole, browserConsoleEval, browserEval } from './evaluate.ts'
import { browserNavigate } from './navigate.ts'
import { browserNetwork } from './network.ts'
import { browserClick, browserRead, browserScreenshot, browserSnapshot, browserType } from './page.ts'
import { browserPdf } from './pdf.ts'
import { browserSelect } from './select.ts'
import { browserClose, browserTabs } from './tabs.ts'
import { browserWaitFor } from './waitFor.ts'

/** What the agent does with a browser of its own. */
export const browserTools: Record<string, ToolExecutor> = {
  browser_navigate: browserNavigate,
  browser_snapshot: browserSnapshot,
  browser_click: browserClick,
  browser_type: browserType,
  browser_read: browserRead,
  browser_screenshot: browserScreenshot,
  browser_eval: browserEval,
  browser_console: browserConsole,
  browser_console_eval: browserConsoleEval,
  browser_network: browserNetwork,
  browser_tabs: browserTabs,
  browser_close: browserClose,
  browser_wait_for: browserWaitFor,
  browser_select: browserSelect,
  browser_pdf: browserPdf,
  browser_download: browserDownload,
}
