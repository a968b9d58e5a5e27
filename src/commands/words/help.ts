/*
 * Prints the typed words that can be used at this moment, each with a short description. The words
 * and their texts come from the fixed list below, and the `offers` callback decides which of them
 * are shown. It arrives as the fourth argument, so the two unused parameters have to keep their
 * places.
 */
import type { Text } from '../../i18n/dictionary.ts'
import type { AppStore } from '../../store/appStore.ts'
import { inLanguage } from '../../store/tell.ts'
import { inserted, wordsOf } from '../answer.ts'
import type { Offers } from '../command.ts'

/** Every command that there is, with what it does. */
export function run(store: AppStore, _argument: string, _images: string[], offers: Offers): void {
  const { appendAside, now } = store
  const t = wordsOf(store)
  // A word is dropped when it belongs to no command or its command is not offered now. During a
  // run, for instance, /continue, /compact and /undo are missing, because their `when` asks for an
  // idle agent.
  const lines = LINES.filter(([word]) => offers(word)).map(([word, text]) => {
    // A plain string is a key of the dictionary; an object already holds both languages and only
    // needs the right one picked.
    const says = typeof text === 'string' ? t(text) : inLanguage(now, text)
    return `${inserted(store, `/${word}`)} — ${says}`
  })
  const title = inLanguage(now, { en: 'Available VAVEDI commands:', ar: 'أوامر zurar المتاحة:' })
  // Added in one piece, so the list stands in the conversation as a single entry.
  appendAside([title, ...lines].join('\n'))
}

/**
 * Shown in this order. The list is kept by hand, apart from the command table: a new slash word
 * appears in the help only once it has a row here, and its word must be written as it is typed,
 * without the slash. A description that names a command inside Arabic text carries a direction
 * mark, which keeps the slash on the proper side of the word.
 */
const LINES: readonly [word: string, Text][] = [
  ['init', { en: 'generate project memory (MEMORY.md)', ar: 'إنشاء ذاكرة المشروع (MEMORY.md)' }],
  ['compact', { en: 'summarize and compact context', ar: 'تلخيص وضغط السياق' }],
  ['context', { en: 'context window breakdown', ar: 'تفصيل نافذة السياق' }],
  ['rewind', { en: 'pick a checkpoint to restore (chooser)', ar: 'اختيار نقطة تحقق واستعادتها (قائمة)' }],
  ['effort', { en: 'toggle deep thinking effort', ar: 'تبديل التفكير العميق' }],
  ['plan', { en: 'plan mode (read-only)', ar: 'وضع الخطة (قراءة فقط)' }],
  ['clear', { en: 'start a fresh session', ar: 'جلسة جديدة' }],
  ['model', { en: 'change model (use /model <name>)', ar: 'تغيير النموذج (اكتب \u200e/model ثم الاسم)' }],
  ['profile', 'slash.help.profile'],
  ['undo', 'slash.help.undo'],
  ['continue', 'slash.help.continue'],
  ['mode', { en: 'cycle permission mode', ar: 'تبديل وضع الأذونات' }],
  ['theme', { en: 'cycle theme', ar: 'تبديل السمة' }],
  ['lang', { en: 'toggle language', ar: 'تبديل اللغة' }],
  ['terminal', { en: 'toggle terminal', ar: 'إظهار الطرفية' }],
  ['cost', { en: 'session usage', ar: 'استخدام الجلسة' }],
  ['goal', { en: 'set a goal the agent tracks', ar: 'تعيين هدف للوكيل وتتبع تقدمه' }],
  ['review', { en: 'AI review of uncommitted changes', ar: 'مراجعة ذكية للتغييرات غير المودعة' }],
  [
    'handoff',
    {
      en: 'session handoff note (HANDOFF.md) for resuming later',
      ar: 'مذكرة تسليم الجلسة (HANDOFF.md) للمتابعة لاحقاً',
    },
  ],
  [
    'grill',
    {
      en: 'interview me before coding (recommended options first)',
      ar: 'مقابلة أسئلة قبل البرمجة (خيارات موصى بها)',
    },
  ],
  [
    'dna',
    {
      en: 'what VAVEDI has learned (/dna forget to clear)',
      ar: 'ملخص ما تعلّمه zurar (\u200f/dna forget للنسيان)',
    },
  ],
  ['commit', { en: 'AI-suggested commit message', ar: 'اقتراح رسالة إيداع ذكية' }],
  ['fork', { en: 'fork this session', ar: 'تشعيب هذه الجلسة' }],
  ['export', { en: 'export the session as Markdown', ar: 'تصدير الجلسة إلى Markdown' }],
  ['status', { en: 'session status (model, mode, usage)', ar: 'حالة الجلسة (النموذج، الوضع، الاستخدام)' }],
  [
    'diff',
    {
      en: 'open the working-tree diff in the diff viewer',
      ar: 'عرض فرق شجرة العمل في عارض الفروقات',
    },
  ],
  [
    'share',
    {
      en: 'generate a shareable HTML report of the session',
      ar: 'توليد صفحة HTML للمشاركة من الجلسة',
    },
  ],
  ['schedule', { en: 'scheduled jobs (cron)', ar: 'المهام المجدولة (cron)' }],
]
