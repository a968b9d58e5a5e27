import { type DeviceImpl, device } from '../../../services/device.ts'
import {
  fail,
  type ToolArgs,
  type ToolContext,
  type ToolExecutor,
  type ToolOutcome,
} from '../../toolkit/context.ts'

const DESKTOP_FIX_HINT =
  ' Fix: launch the VAVEDI desktop app and retry — device/UI tools need a live desktop session; in CLI/headless mode use fs_browse / list_dir / read_file for disk access.'

/** A tool that needs the user's desktop. `what` names it in the answer that it gives without one. */
export const onDesktop =
  (
    what: string,
    run: (desktop: DeviceImpl, args: ToolArgs, ctx: ToolContext) => Promise<ToolOutcome>,
  ): ToolExecutor =>
  async (args, ctx) => {
    const desktop = device()
    if (desktop) return run(desktop, args, ctx)
    return fail(`${what} only available inside the VAVEDI desktop app.${DESKTOP_FIX_HINT}`)
  }
