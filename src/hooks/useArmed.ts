import { useFlash } from './useFlash.ts'

/** An action that a second click within this time confirms. The first value says which one waits for that. */
export function useArmed(
  ms = 3500,
): [armed: string | null, confirm: (key: string, action: () => void) => void] {
  const [armed, arm] = useFlash<string>(ms)
  return [
    armed,
    (key, action) => {
      arm(armed === key ? null : key)
      if (armed === key) action()
    },
  ]
}
