/**
 * Gives the user the outcome of an approval decision in English and Arabic. `decideApproval` looks
 * it up by the action that really took effect, or by the refusal code. An "always" for which no
 * rule may be kept is thus reported under `allow`, as allowed once with nothing saved. `satisfies`
 * checks that each entry has both languages yet keeps the exact keys, so looking up an unknown one
 * doesn't compile.
 */
export interface DecisionHint {
  en: string
  ar: string
}

/** What a decision, or the code with which one was refused, means to the user. */
export const DECISION_HINTS = {
  UNKNOWN_APPROVAL_ACTION: {
    en: 'Unknown approval choice — nothing was granted. Choose once, always, deny or never.',
    ar: 'خيار الموافقة غير معروف — لم يُمنح أي إذن. اختر مرة واحدة، دائماً، رفض، أو لا أبداً.',
  },
  INVALID_APPROVAL_REQUEST: {
    en: 'The approval request is incomplete (missing request id or rule key) — nothing was granted.',
    ar: 'طلب الموافقة ناقص (لا يوجد معرّف طلب أو مفتاح قاعدة) — لم يُمنح أي إذن.',
  },
  INVALID_APPROVAL_WORKSPACE: {
    en: 'A persisted rule needs the active workspace — nothing was granted.',
    ar: 'القاعدة الدائمة تحتاج مساحة العمل النشطة — لم يُمنح أي إذن.',
  },
  allow: {
    en: 'Allowed once. No standing rule was saved.',
    ar: 'مسموح مرة واحدة. لم تُحفظ قاعدة دائمة.',
  },
  always: {
    en: 'Allowed and remembered for this workspace. Revoke it in Privacy.',
    ar: 'مسموح ومحفوظ لمساحة العمل هذه. يمكنك إلغاؤه في الخصوصية.',
  },
  deny: {
    en: 'Denied for this request. Nothing was saved.',
    ar: 'مرفوض لهذا الطلب. لم يُحفظ شيء.',
  },
  never: {
    en: 'Denied permanently for this workspace. Revoke it in Privacy.',
    ar: 'مرفوض نهائياً لمساحة العمل هذه. يمكنك إلغاؤه في الخصوصية.',
  },
} satisfies Record<string, DecisionHint>
