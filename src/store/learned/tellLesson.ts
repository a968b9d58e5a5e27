/*
 * Turns a lesson from a playbook event, whose fields may hold anything, into a toast and a record
 * with a summary, a version and the present time.
 */
import { plainText } from '../../lib/format/plainText.ts'
import { showToast } from '../../lib/toasts.ts'
import type { AppStore } from '../appStore.ts'
import { inLanguage } from '../tell.ts'

/** Says what the playbook has learned, and returns that for the store. */
export function tellLesson(get: () => AppStore, lesson: { summary?: unknown; version?: unknown }) {
  const summary = String(lesson.summary ?? '').slice(0, 240)
  // A whole number from 0 up: 2.7 gives 2, while -3 or unreadable text gives 0.
  const version = Math.max(0, Math.floor(Number(lesson.version) || 0))
  const learned = plainText(summary) || 'new lessons saved to the playbook'
  showToast({
    title: inLanguage(get, { en: `VAVEDI learned: ${learned}`, ar: `تعلّم zurar: ${learned}` }),
    severity: 'success',
    duration: 5600,
  })
  return { summary, version, ts: Date.now() }
}
