/*
 * Draws a button with one dot for each gate of the stored proof; a click puts a sentence about
 * them on the clipboard. The outer component only decides whether the inner one is mounted. The
 * inner one counts the gates by tone on each render and uses the same counts for its label and for
 * the sentence, so the two agree. How the copy went is told through the store's notify.
 */
import { ShieldCheck } from 'lucide-react'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { copyText } from '../../../lib/clipboard.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { ProofState } from '../../../store/state/conversation.ts'

const COPIED = { en: 'Evidence summary copied', ar: 'تم نسخ ملخص الإثبات' }
const NOT_COPIED = { en: 'Could not copy evidence', ar: 'تعذّر نسخ الإثبات' }
const NO_CLIPBOARD = { en: 'Clipboard unavailable', ar: 'الحافظة غير متاحة' }

/**
 * Keyed by the status type, so a new status does not compile until it has its words here. The pair
 * is taken apart by position when copying: English first, then Arabic.
 */
const STATUS: Record<ProofState['status'], [en: string, ar: string]> = {
  proven: ['proven', 'مُثبت'],
  failed: ['failed', 'فاشل'],
  unproven: ['not proven', 'غير مُثبت'],
}

/** What speaks for the work of the last run. A click copies it as a sentence. */
export function ProofRibbon() {
  // Each run hides it first, so its pulse begins anew.
  const isShown = useAppStore((s) => s.proofVisible)
  return isShown ? <Ribbon /> : null
}

function Ribbon() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const { gates, status } = useAppStore((s) => s.proof)
  const notify = useAppStore((s) => s.notify)
  // Gives text in the user's digits, not a number to reckon with. Tones ok, ok, bad give 2, 1 and
  // 0.
  const count = (tone: string) => digits(gates.filter((gate) => gate.tone === tone).length)
  const [ok, bad, warn] = [count('ok'), count('bad'), count('warn')]
  const label = t('proof.copySummary', null, { p: ok, f: bad, w: warn })

  async function copy(): Promise<void> {
    const [en, ar] = STATUS[status]
    const all = digits(gates.length)
    const summary = text({
      en: `VAVEDI proof: ${all} gates recorded — ${ok} passed, ${bad} failed, ${warn} inconclusive. Status: ${en}.`,
      ar: `إثبات zurar: ${all} بوابات مسجّلة — ${ok} نجحت، ${bad} فشلت، ${warn} غير محسومة. الحالة: ${ar}.`,
    })
    // A failed copy has two messages: browsers leave out navigator.clipboard where the page is not
    // a secure context, and then trying again would not help.
    if (await copyText(summary)) notify(text(COPIED))
    else notify(text(navigator.clipboard ? NOT_COPIED : NO_CLIPBOARD))
  }

  return (
    <button
      type="button"
      className="proof-ribbon"
      data-status={status}
      aria-label={label}
      title={label}
      onClick={() => void copy()}
    >
      <ShieldCheck size={13} aria-hidden />
      <span className="tag" dir="ltr">
        PROOF
      </span>
      <span className="proof-gates" aria-hidden>
        {gates.map(({ id, tone }) => (
          <i key={id} className={`dot dot-${tone}`} />
        ))}
      </span>
    </button>
  )
}
