/*
 * Either sums up what has been learned or, when asked to forget, clears it for the open folder and
 * says how much went. Both ways first put the typed word into the conversation and then answer
 * beside it. The summary is built at once from the store, while forgetting waits for the deletion
 * and answers only if the same conversation is still there.
 */
import { errorTextOf } from '../../lib/errors.ts'
import type { AppStore } from '../../store/appStore.ts'
import { forgetFolder } from '../../store/learned/forget.ts'
import { inLanguage, tell } from '../../store/tell.ts'
import { isStillHere, wordsOf } from '../answer.ts'

/** Tells what the program has learned about its user. With "forget", it forgets what it learned in this folder. */
export function run(store: AppStore, argument: string): unknown {
  // Case does not matter, and more words may follow: "Forget it" forgets too. Other arguments, and
  // none, give the summary.
  const forgets = /^forget/i.test(argument)
  if (forgets && !store.workspace) return tell(store.now, 'Open a folder first', 'افتح مجلداً أولاً')
  // Without an argument the text would end in a blank, which trim removes.
  store.appendTyped(`/dna ${argument}`.trim(), 'aside')
  return forgets ? forget(store) : store.appendAside(summaryOf(store))
}

async function forget(store: AppStore): Promise<void> {
  const { workspace, dna, now } = store
  // Drops the answer if the user has moved to another conversation in the meantime; the deletion
  // stands regardless.
  const answer = (text: string) => isStillHere(store) && now().appendAside(text)
  try {
    await forgetFolder(workspace)
  } catch (error) {
    answer(`${wordsOf(store)('misc.error')}: ${errorTextOf(error)}`)
    return
  }
  // Counts the entries held before the deletion, since `dna` was taken from the store at the
  // start: 12 patterns and 3 feedback entries give 15.
  const n = (dna?.patterns.length ?? 0) + (dna?.feedback.length ?? 0)
  // Not awaited, because the answer needs nothing from the reloaded data.
  void now().loadDna()
  answer(
    inLanguage(now, {
      en: `Forgot the workspace DNA — ${n} entries cleared. Future sessions start fresh.`,
      ar: `نُسيت ذاكرة مساحة العمل — مُسحت ${n} مدخلة. الجلسات القادمة تبدأ من صفحة جديدة.`,
    }),
  )
}

const TOP = 3
const WEEK = 7

function summaryOf({ dna, dnaStats, now }: AppStore): string {
  const say = (en: string, ar: string) => inLanguage(now, { en, ar })
  const patterns = dna?.patterns ?? []
  const { factsRecorded: facts = 0, sessionsObserved: sessions = 0 } = dna?.stats ?? {}
  const [count, growth] = [patterns.length, dnaStats?.growth ?? []]
  // toSorted leaves the array in the store as it is. The higher count comes first, and among
  // equals the one seen last: two patterns with count 5, seen at 10 and 20, come out as 20, then
  // 10.
  const top = patterns
    .toSorted((a, b) => b.count - a.count || b.lastSeen - a.lastSeen)
    .slice(0, TOP)
    .map((pattern) => `• ${pattern.text} (${pattern.kind} ×${pattern.count})`)
  // Adds up the last seven entries, or all of them if there are fewer: counts of 3, 0 and 4 give
  // 7.
  const recent = growth.slice(-WEEK).reduce((sum, day) => sum + day.count, 0)
  return [
    say(
      `VAVEDI DNA — ${count} patterns · ${facts} facts learned · ${sessions} sessions observed`,
      `ذاكرة zurar — ${count} أنماط · ${facts} حقيقة متعلَّمة · ${sessions} جلسة مُلاحَظة`,
    ),
    ...(top.length > 0
      ? [say('Top patterns:', 'أبرز الأنماط:'), ...top]
      : [
          say(
            'No patterns yet — work with VAVEDI and check back.',
            'لا أنماط بعد — اعمل مع zurar وعد لاحقاً.',
          ),
        ]),
    say(
      `Active window: ${count}/60 patterns — ${facts} facts learned in total. Oldest reinforced patterns retire automatically as new ones arrive; learning never stops.`,
      `النافذة النشطة: ${count}/60 نمط — ${facts} حقيقة تعلّمها zurar في المجمل. أقدم الأنماط المتكررة تُستبدل تلقائياً بأنماط جديدة؛ التعلّم لا يتوقف.`,
    ),
    ...(growth.length > 0 ? [say(`Last 7 days: ${recent} new facts`, `النشاط خلال 7 أيام: ${recent}`)] : []),
    say('Open 06 — DNA in the rail for the full map.', 'افتح 06 — DNA من الشريط الجانبي للخريطة الكاملة.'),
  ].join('\n')
}
