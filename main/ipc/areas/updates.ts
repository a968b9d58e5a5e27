import type { UPDATES } from '../../../shared/bridge/updates.ts'
import type { Forwards } from '../forwards.ts'

/** Newer versions of the program. */
export const updates: Forwards<typeof UPDATES> = {}
