/** The words a run is described with, in one place for both halves. */

/** How much the agent may do without asking. */
export const PERMISSION_MODES = ['plan', 'default', 'autoEdit', 'fullAccess'] as const
export type PermissionMode = (typeof PERMISSION_MODES)[number]

/** The posture of a run. Independent of the permission mode, although both know a "plan". */
export const TASK_MODES = ['build', 'plan', 'debug', 'review'] as const
export type TaskMode = (typeof TASK_MODES)[number]

/** What an answer to an approval request may say. */
export const PERMISSION_DECISION_ACTIONS = [
  'allow',
  'deny',
  'always',
  'always_session',
  'always_project',
  'never',
  'never_always',
  'answer',
] as const
export type PermissionDecisionAction = (typeof PERMISSION_DECISION_ACTIONS)[number]

/** Why a run could not start. A message carries one language, never both. */
export const RUN_ERROR_TEXT = {
  badParams: {
    en: 'Run not started — the request had no messages or no model selected. Open Settings → AI providers, choose a model, and send your message again.',
    ar: 'لم يبدأ التشغيل — الطلب بلا رسائل أو دون اختيار نموذج. افتح الإعدادات ← مزودو الذكاء الاصطناعي، اختر نموذجاً، ثم أعد إرسال رسالتك.',
    nextEn: 'Open Settings → AI providers, choose a model, and send your message again.',
    nextAr: 'افتح الإعدادات ← مزودو الذكاء الاصطناعي، اختر نموذجاً، ثم أعد إرسال رسالتك.',
  },
  noWorkspace: {
    en: 'No workspace is open. Open a project folder first, then send your message again.',
    ar: 'لا توجد مساحة عمل مفتوحة. افتح مجلد مشروع أولاً، ثم أعد إرسال رسالتك.',
  },
} as const

/** A text in both languages of the page. */
export type Bilingual = { readonly en: string; readonly ar: string }

/** The text in the user's language. */
export const localize = (text: Bilingual, language: string): string => (language === 'ar' ? text.ar : text.en)

/** Another provider is tried only when the setting is exactly `true`. */
export const ALLOW_MODEL_FAILOVER_DEFAULT = false
