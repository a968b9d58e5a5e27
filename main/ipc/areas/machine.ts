import type { MODELS } from '../../../shared/bridge/models.ts'
import type { UNLISTED } from '../../../shared/bridge/unlisted.ts'
import { isolationHealth } from '../../services/isolation/run.ts'
import { appMetrics } from '../../services/metrics.ts'
import type { Forwards } from '../forwards.ts'

/** What the program takes of the machine, and what the machine offers it. */
export const machine: Forwards<typeof MODELS & typeof UNLISTED> = { appMetrics, isolationHealth }
