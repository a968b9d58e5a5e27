import type { DeviceImpl } from '../../../services/device.ts'
import { fail, ok, type ToolOutcome } from '../../toolkit/context.ts'
import { onDesktop } from './onDesktop.ts'

export const screenshot = onDesktop('Screen capture is', takeScreenshot)

/** The record is the whole answer: with anything behind it the model would not get the picture. */
export async function takeScreenshot(desktop: DeviceImpl): Promise<ToolOutcome> {
  const taken = await desktop.screenshotScreen()
  return taken.ok ? ok(JSON.stringify(taken)) : fail(`screenshot: ${taken.error}`)
}
