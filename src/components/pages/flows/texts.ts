/*
 * Holds wording of the flow page in English and Arabic. Importing it also adds the table from
 * `flows.json` to the dictionary, while the constants are read directly as pairs of languages.
 */
import type { Bilingual } from '../../../../shared/run/vocabulary.ts'
import { addTexts } from '../../../i18n/dictionary.ts'
import flows from '../../../i18n/tables/flows.json'

// Runs on import, so whoever takes a constant from here, as `run.ts` does for the step labels,
// brings in the table too.
addTexts(flows)

/** The steps of a run. "queued" is what "running" says until its turn has come. */
export const FLOW_STEP_LABELS = {
  gate: { en: 'prerequisites checked', ar: 'المتطلبات جاهزة' },
  sent: { en: 'prompt sent to chat', ar: 'أُرسل الطلب إلى المحادثة' },
  running: { en: 'agent turn running', ar: 'دور الوكيل قيد التشغيل' },
  queued: { en: 'queued behind the active chat turn', ar: 'في الطابور خلف تشغيل المحادثة' },
  recorded: { en: 'run recorded in flows store', ar: 'سُجّل التشغيل في مخزن المسارات' },
  finished: { en: 'run finished', ar: 'انتهى التشغيل' },
} satisfies Record<string, Bilingual>

export const STEPS_LABEL: Bilingual = { en: 'flow run steps', ar: 'خطوات تشغيل المسار' }

export const SCOPE_IS_FIXED: Bilingual = {
  en: 'a saved flow stays in its scope',
  ar: 'المسار المحفوظ يبقى في نطاقه',
}

export const UNREADABLE: Bilingual = {
  en: 'The flows could not be read: the answer is no list.',
  ar: 'تعذّرت قراءة المسارات: الردّ ليس قائمة.',
}
