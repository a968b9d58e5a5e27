import { createHeadlessPlatform } from './headless.ts'
import type { Platform } from './types.ts'

export type * from './types.ts'

let current: Platform = createHeadlessPlatform()

/** The desktop that the program runs on. */
export const platform = (): Platform => current

/** The start-up sets the real desktop; a test sets one of its own. */
export function setPlatform(next: Platform): void {
  current = next
}
