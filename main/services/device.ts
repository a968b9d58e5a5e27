import { platform } from '../platform/index.ts'
import type { Done } from '../platform/types.ts'

/** What tools may do with the user's desktop. */
export interface DeviceImpl {
  trashItem(path: string): Promise<Done>
}

/** Null when the program runs without a desktop. */
export function device(): DeviceImpl | null {
  if (platform().window() === null) return null
  return { trashItem: (path) => platform().trash(path) }
}
