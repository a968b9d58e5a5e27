import { rmSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

/** A browser that has lost its program writes to its profile for a moment longer. */
export async function removeProfile(folder: string): Promise<void> {
  for (let left = 100; ; left--) {
    try {
      rmSync(folder, { recursive: true, force: true })
      return
    } catch (error) {
      if (left === 0) throw error
      await sleep(100)
    }
  }
}
