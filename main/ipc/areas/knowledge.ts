import type { KNOWLEDGE } from '../../../shared/bridge/knowledge.ts'
import type { Forwards } from '../forwards.ts'

/** What is known of a workspace. */
export const knowledge: Forwards<typeof KNOWLEDGE> = {}
