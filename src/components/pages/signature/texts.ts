/**
 * Holds the wording of the signature page as pairs of English and Arabic, from which the reader's
 * language picks one. The main table covers the page head and then its three instruments in turn,
 * with labels, empty states and notes; the two smaller tables name the tabs and the kinds of
 * replay step. Nothing is computed here, so a number inside a sentence changes only when the
 * sentence is edited. Some of the English texts are also what the page's tests search for, such as
 * the label for choosing a run, so rewording them means changing those tests.
 */
export const TEXTS = {
  eyebrow: { en: '16 / SIGNATURE', ar: '١٦ / بصمة zurar' },
  title: { en: 'Built only here', ar: 'أدوات لا يملكها غيرنا' },
  description: {
    en: 'Three instruments reading your real ledgers, DNA and 145-tool inventory — no invented numbers.',
    ar: 'ثلاث أدوات تقرأ سجلاتك الحقيقية وحمضك ومخزون الأدوات الـ145 — بلا أرقام مختلقة.',
  },
  tabs: { en: 'Signature instruments', ar: 'أدوات zurar' },

  replay: { en: 'Trajectory replay', ar: 'إعادة عرض المسار' },
  run: { en: 'Run', ar: 'التشغيل' },
  chooseRun: { en: 'Choose a recorded run', ar: 'اختر تشغيلاً مسجّلاً' },
  noRuns: { en: 'no recorded sessions', ar: 'لا جلسات مسجّلة' },
  calls: { en: 'calls', ar: 'استدعاء' },
  capped: { en: '(capped)', ar: '(مقتطع)' },
  journal: { en: 'journal matched', ar: 'سجل مطابق' },
  noSteps: {
    en: 'Nothing to replay yet. Runs appear here the moment a session or journal is recorded.',
    ar: 'لا شيء لإعادة عرضه بعد. تظهر التشغيلات هنا فور تسجيل جلسة أو سجل.',
  },
  replayNote: {
    en: 'Input/output come from session messages; durations from the journal; sizes from the trace. A missing value stays blank.',
    ar: 'المدخلات والمخرجات من رسائل الجلسة، والمدد من سجل التشغيل، والأحجام من الأثر. القيمة المفقودة تبقى فارغة.',
  },
  measured: { en: 'real journal duration', ar: 'مدة حقيقية من السجل' },
  failed: { en: 'failed', ar: 'فشل' },
  unpaired: { en: 'unpaired', ar: 'بلا استدعاء' },
  unpairedWhy: { en: 'no matching call in this session', ar: 'لا استدعاء مطابق في هذه الجلسة' },
  input: { en: 'input', ar: 'مدخل' },
  output: { en: 'output', ar: 'مخرج' },
  pairedWith: { en: '↳ ', ar: 'مرتبط بـ ' },

  autopsy: { en: 'DNA autopsy', ar: 'تشريح الحمض' },
  facts: { en: 'facts', ar: 'حقيقة' },
  sessions: { en: 'sessions', ar: 'جلسة' },
  inPrompt: { en: 'in prompt', ar: 'في الموجّه' },
  slots: {
    en: 'Learned patterns / places for them in a prompt',
    ar: 'الأنماط المتعلَّمة / الأماكن المتاحة لها في الموجّه',
  },
  noDna: {
    en: 'No learned facts are stored yet. DNA grows only from observed runs and your explicit feedback.',
    ar: 'لا حقائق متعلَّمة محفوظة بعد. ينمو الحمض فقط من التشغيلات المرصودة وملاحظاتك الصريحة.',
  },
  autopsyNote: {
    en: 'Advisory only. Each explanation is derived from stored fields; it is not a claim the AI made about itself.',
    ar: 'للاسترشاد فقط. كل تفسير مشتق من الحقول المحفوظة، وليس ادعاءً من الذكاء الاصطناعي عن نفسه.',
  },
  prompt: { en: 'prompt', ar: 'موجّه' },
  promptWhy: { en: 'included in the next system prompt', ar: 'يظهر في الموجّه التالي' },
  noScore: { en: 'no score', ar: 'بدون درجة' },
  confidence: { en: 'Confidence', ar: 'الثقة' },

  compass: { en: 'Capability compass', ar: 'بوصلة الأدوات' },
  intent: { en: 'What do you want to do?', ar: 'ماذا تريد أن تفعل؟' },
  intentName: { en: 'Describe an intent', ar: 'صف مهمة' },
  intentExample: { en: 'e.g. find text inside project files', ar: 'مثال: ابحث عن نص داخل ملفات المشروع' },
  used: { en: 'Inventory used', ar: 'المخزون المستخدم' },
  outside: { en: 'outside inventory', ar: 'خارج المخزون' },
  noIntent: {
    en: 'Describe an intent — suggestions come from the real tool inventory and your real call history.',
    ar: 'صف مهمة — تأتي الاقتراحات من مخزون الأدوات الحقيقي وسجل استدعاءاتك الحقيقي.',
  },
  noMatch: {
    en: 'No real tool matched those words. Try the operation itself, e.g. "read", "search", "diff".',
    ar: 'لا أداة حقيقية تطابق هذه الكلمات. جرّب العملية نفسها، مثل «اقرأ»، «ابحث»، «قارن».',
  },
  unused: { en: 'UNUSED CAPABILITIES', ar: 'قدرات لم تُستخدم' },
  compassNote: {
    en: 'Routing hints are mined from the descriptions the model already receives; call counts come from this ledger.',
    ar: 'تلميحات التوجيه مستخرجة من الأوصاف التي يتلقاها النموذج أصلاً، وأعداد الاستدعاءات من هذا السجل.',
  },
}

/**
 * The values identify a tab in code and stay the same in both languages; only the labels are
 * shown. The constant assertion keeps each value as a literal type, without which Tab below would
 * widen to any string. The English labels are also the accessible names of the tabs: a test of the
 * page clicks the one called DNA AUTOPSY.
 */
export const TABS = [
  { value: 'trajectory', label: { en: 'REPLAY', ar: 'إعادة العرض' } },
  { value: 'autopsy', label: { en: 'DNA AUTOPSY', ar: 'تشريح الحمض' } },
  { value: 'compass', label: { en: 'COMPASS', ar: 'بوصلة الأدوات' } },
] as const
/**
 * Derived from the list, so it is the union of trajectory, autopsy and compass, and a tab added
 * above joins it without an edit here.
 */
export type Tab = (typeof TABS)[number]['value']

/**
 * Keyed by the kind of a step, not by its title: a call of read_file is headed by that name and
 * gets the word for a call from here. A new kind of step needs an entry in both languages.
 */
export const STEP_KINDS = {
  tool_call: { en: 'call', ar: 'استدعاء' },
  tool_result: { en: 'result', ar: 'نتيجة' },
  milestone: { en: 'event', ar: 'حدث' },
  user: { en: 'you', ar: 'أنت' },
  assistant: { en: 'vavedi', ar: 'zurar' },
}
