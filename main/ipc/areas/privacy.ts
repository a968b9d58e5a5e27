import type { SECURITY } from '../../../shared/bridge/security.ts'
import type { Forwards } from '../forwards.ts'

/** What the user takes along, or has forgotten. */
export const privacy: Forwards<typeof SECURITY> = {}
