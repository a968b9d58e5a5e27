import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { platform } from '../../platform/index.ts'

let off = false
const marker = (): string => join(platform().paths.userData(), 'varova-fx-off')

/** Whether the page does without its visual effects, which a weak graphics driver may not survive. */
export function effectsOff(): boolean {
  off ||= process.env.VAROVA_FX_OFF === '1' || existsSync(marker())
  return off
}

/** For this run and every later one. */
export function turnEffectsOff(): void {
  off = true
  try {
    writeFileSync(marker(), new Date().toISOString())
  } catch {
    // They stay off until the program ends.
  }
}
