import { useAppStore } from '../store/appStore.ts'

/** Under what it began from: once that has changed, nobody wants to write over it what was typed before. */
const keyOf = (editor: string, begin: object): string => `${editor} ${JSON.stringify(begin)}`

/**
 * The fields of an editor on a page. Whoever opens another row, or looks something up elsewhere, finds what they have
 * typed when they come back, until `forgetTyped`.
 */
export function useTyped<T extends object>(
  editor: string,
  begin: T,
): [typed: T, type: (some: Partial<T>) => void] {
  const key = keyOf(editor, begin)
  const kept = useAppStore((s) => s.typed[key])
  const type = (some: Partial<T>) =>
    useAppStore.setState(({ typed }) => ({
      typed: { ...typed, [key]: { ...begin, ...typed[key], ...some } },
    }))
  return [{ ...begin, ...kept }, type]
}

/** For what was saved, or given up. */
export function forgetTyped(editor: string, begin: object): void {
  useAppStore.setState(({ typed: { [keyOf(editor, begin)]: _, ...others } }) => ({ typed: others }))
}
