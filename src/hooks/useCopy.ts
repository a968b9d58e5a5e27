import { copyText } from '../lib/clipboard.ts'
import { useAppStore } from '../store/appStore.ts'
import { useFlash } from './useFlash.ts'
import { useT } from './useT.ts'

/** Copies a text. `copied` is true for a moment after it worked; a failure is told. */
export function useCopy(ms = 1600): { copied: boolean; copy: (text: string) => void } {
  const t = useT()
  const notify = useAppStore((s) => s.notify)
  const [copied, flash] = useFlash<true>(ms)
  const copy = async (text: string) => {
    if (await copyText(text)) flash(true)
    else notify(t('chat.copyFailed'))
  }
  return { copied: copied === true, copy: (text) => void copy(text) }
}
