import { checkUi } from '../../../services/uiProbe/report.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolExecutor } from '../../toolkit/context.ts'
import { browserAvailable } from '../browser/context.ts'

/** Its answer says whether the page is good. That it was looked at is a success either way. */
export const uiQualityCheck: ToolExecutor = async ({ path }, ctx) => {
  // As a fault of the page it would be mended again and again.
  if (!browserAvailable()) return fail(noWindow('ui_quality_check'))
  return ok(await checkUi(asString(path), ctx))
}

export const noWindow = (tool: string): string =>
  `${tool} is unavailable in this headless context (no window of the desktop shell can be created).`
