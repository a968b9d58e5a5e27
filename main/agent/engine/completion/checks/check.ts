import type { Bilingual } from '../../../../../shared/run/vocabulary.ts'
import type { Work } from '../fixRound.ts'

/** One look at finished work. What it finds goes to the user, and back to the model where that can mend it. */
export interface Check {
  /** Of its notices. */
  kind: string
  /** Asked only while nobody has stopped the run. */
  isDue(work: Work): boolean
  look(work: Work): Promise<void>
  /** How the user is told that it broke down. */
  brokeDown(reason: string): Bilingual
}
