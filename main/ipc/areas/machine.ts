import type { UNLISTED } from '../../../shared/bridge/unlisted.ts'
import { isolationHealth } from '../../services/isolation/run.ts'
import type { Forwards } from '../forwards.ts'

/** What the machine offers the program. */
export const machine: Forwards<typeof UNLISTED> = { isolationHealth }
