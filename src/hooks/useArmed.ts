import { useFlash } from './useFlash.ts'

export interface Armed {
  /** Whether the next click does it. */
  isArmed(key: string): boolean
  click(key: string, action: () => void): void
}

/** Actions that a second click within this time confirms. Another one that is armed meanwhile gives all of them as long again. */
export function useArmed(ms = 3500): Armed {
  const [armed, arm] = useFlash<readonly string[]>(ms)
  const keys = armed ?? []
  const isArmed = (key: string) => keys.includes(key)
  return {
    isArmed,
    click(key, action) {
      if (!isArmed(key)) return arm([...keys, key])
      arm(keys.filter((other) => other !== key))
      action()
    },
  }
}
