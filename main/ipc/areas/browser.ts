import type { PREVIEW } from '../../../shared/bridge/preview.ts'
import {
  browserClose,
  browserNetwork,
  browserState,
  browserTabAction,
  browserTabsInfo,
} from '../../services/browser/forPage.ts'
import type { Forwards } from '../forwards.ts'

/** The pages that the agent has open. */
export const browser: Forwards<typeof PREVIEW> = {
  browserState,
  browserClose,
  browserTabs: browserTabsInfo,
  browserNetwork,
  browserTabAction,
}
