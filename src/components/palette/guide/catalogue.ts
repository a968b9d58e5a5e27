/*
 * Holds the explanations that the guide prints beside the slash commands, in English and Arabic,
 * grouped by purpose. It is plain data: the guide walks the groups in this order, skips commands
 * that the store says are not there, and takes the typed word from the command table. Reordering
 * entries here therefore reorders the guide, while renaming a word happens in the command table.
 * The four groups hold 14, 11, 6 and 12 entries, 43 in all, and the guide's test expects exactly
 * that many different words.
 */
import type { CommandId } from '../../../commands/table.ts'
import type { Bilingual } from '../../../i18n/dictionary.ts'

/**
 * One group of the guide: a heading and the commands under it. A command belongs in one group
 * only. The compiler does not object to the same id in two groups, but the guide would then print
 * it twice, and the test would not notice, since it counts different words.
 */
interface Purpose {
  /**
   * The English form is also the React key of the group, so no two groups may share it, even if
   * their Arabic differs.
   */
  title: Bilingual
  /**
   * Keyed by command id, not by the typed word: the entry switchModel is printed with whatever
   * word the command table gives it. The mapped type refuses an id that does not exist, yet each
   * id is optional, so a command left out here causes no compile error and is simply absent from
   * the guide. Nor does the type ask whether the command has a typed word; one without it would be
   * printed as '/undefined', which the test looks for. An entry added or removed here changes the
   * count of 43 that the test expects.
   */
  commands: { readonly [Id in CommandId]?: Bilingual }
}

/** What each typed word is for. */
export const PURPOSES: readonly Purpose[] = [
  {
    title: { en: 'Session & memory', ar: 'الجلسة والذاكرة' },
    commands: {
      clear: { en: 'Start a fresh agent session.', ar: 'ابدأ جلسة وكيل جديدة.' },
      compact: {
        en: 'Summarize the transcript and free context space.',
        ar: 'لخّص المحادثة وحرّر مساحة السياق.',
      },
      rewind: {
        en: 'Pick a checkpoint and restore the workspace.',
        ar: 'اختر نقطة استعادة وأعد مساحة العمل.',
      },
      undo: { en: 'Restore the newest checkpoint in one step.', ar: 'استعد أحدث نقطة استعادة بخطوة واحدة.' },
      continueTask: { en: 'Resume the last task from where it stopped.', ar: 'أكمل آخر مهمة من حيث توقفت.' },
      fork: { en: 'Fork this session into a new one.', ar: 'انسخ هذه الجلسة في جلسة جديدة.' },
      export: { en: 'Download the session as a formatted text file.', ar: 'نزّل الجلسة كملف نصي منسّق.' },
      goal: {
        en: 'Set a goal the agent tracks across the run.',
        ar: 'حدّد هدفاً يتابعه الوكيل أثناء التشغيل.',
      },
      schedule: { en: 'Create a scheduled agent job.', ar: 'أنشئ مهمة وكيل مجدولة.' },
      handoff: { en: 'Write a handoff note to resume later.', ar: 'اكتب ملاحظة تسليم للعودة لاحقاً.' },
      init: { en: 'Generate project memory for the agent.', ar: 'أنشئ ذاكرة المشروع للوكيل.' },
      context: { en: 'Show a breakdown of the context window.', ar: 'اعرض تفصيل نافذة السياق.' },
      cost: {
        en: "Show this session's token and cost totals.",
        ar: 'اعرض إجمالي الرموز والتكلفة لهذه الجلسة.',
      },
      dna: { en: 'Show what VAVEDI learned in this workspace.', ar: 'اعرض ما تعلّمه zurar في مساحة العمل.' },
    },
  },
  {
    title: { en: 'Build & review', ar: 'البناء والمراجعة' },
    commands: {
      plan: { en: 'Read-only research, then propose a plan.', ar: 'بحث بالقراءة فقط ثم اقتراح خطة.' },
      review: { en: 'Structured review of pending changes.', ar: 'مراجعة منظمة للتغييرات المعلّقة.' },
      tests: { en: 'Generate tests for a file.', ar: 'أنشئ اختبارات لملف.' },
      diff: {
        en: 'Show a unified diff of uncommitted changes (optional path).',
        ar: 'اعرض فروقاً موحّدة للتغييرات غير المُودَعة (مسار اختياري).',
      },
      test: {
        en: 'Run the test command with a real exit-code verdict.',
        ar: 'شغّل اختبارات المشروع مع نتيجة حقيقية برمز الخروج.',
      },
      explain: { en: 'Read a file and explain it in your language.', ar: 'اقرأ ملفاً واشرحه بلغتك.' },
      commit: {
        en: 'Suggest a commit message for the current diff.',
        ar: 'اقترح رسالة إيداع للتغييرات الحالية.',
      },
      pr: {
        en: 'Draft a pull-request description from your changes.',
        ar: 'اكتب مسودة وصف طلب سحب من تغييراتك.',
      },
      grill: {
        en: 'Interview me before coding — recommended options first.',
        ar: 'قابِلني بأسئلة قبل البرمجة — خيارات موصى بها أولاً.',
      },
      changelog: {
        en: 'Write release notes from recent commits.',
        ar: 'اكتب ملاحظات الإصدار من الإيداعات الأخيرة.',
      },
      flows: { en: 'Manage one-click flows.', ar: 'أدر التدفقات بنقرة واحدة.' },
    },
  },
  {
    title: { en: 'Agent & model', ar: 'الوكيل والنموذج' },
    commands: {
      effort: { en: 'Toggle deep-thinking effort.', ar: 'بدّل مستوى التفكير العميق.' },
      switchModel: { en: 'Switch the active AI model.', ar: 'بدّل نموذج الذكاء الاصطناعي النشط.' },
      profile: {
        en: 'Switch the tool profile: essential, balanced or full.',
        ar: 'بدّل ملف الأدوات: أساسي أو متوازن أو كامل.',
      },
      nextMode: { en: 'Cycle the permission mode.', ar: 'بدّل وضع الأذونات.' },
      budget: {
        en: 'Show real token and cost totals for this session.',
        ar: 'اعرض إجمالي الرموز والتكلفة الحقيقي لهذه الجلسة.',
      },
      status: { en: 'Print a compact session status report.', ar: 'اعرض تقريراً مختصراً عن حالة الجلسة.' },
    },
  },
  {
    title: { en: 'Panels & app', ar: 'اللوحات والتطبيق' },
    commands: {
      openSettings: { en: 'Open Settings.', ar: 'افتح الإعدادات.' },
      nextTheme: { en: 'Cycle the interface theme.', ar: 'بدّل سمة الواجهة.' },
      lang: {
        en: 'Toggle the interface language (Arabic / English).',
        ar: 'بدّل لغة الواجهة (عربي / إنجليزي).',
      },
      toggleTerminal: { en: 'Toggle the integrated terminal.', ar: 'أظهر الطرفية المدمجة أو أخفِها.' },
      help: { en: 'List the available commands in chat.', ar: 'اعرض الأوامر المتاحة في المحادثة.' },
      'view:git': { en: 'Open source control.', ar: 'افتح التحكم بالمصدر.' },
      mcp: {
        en: 'List MCP servers or test one by id.',
        ar: 'اعرض خوادم الأدوات الخارجية أو اختبر أحدها بمعرّفه.',
      },
      skills: {
        en: 'Toggle skill injection or list workspace skills.',
        ar: 'فعّل المهارات أو أوقفها أو اعرض مهارات مساحة العمل.',
      },
      'view:usage': { en: 'Open the usage and cost panel.', ar: 'افتح لوحة الاستخدام والتكلفة.' },
      'view:library': { en: 'Open the output library.', ar: 'افتح مكتبة المخرجات.' },
      'view:prompts': {
        en: 'Open the reusable prompt library.',
        ar: 'افتح مكتبة التوجيهات القابلة لإعادة الاستخدام.',
      },
      share: {
        en: 'Save a shareable HTML report of the session.',
        ar: 'احفظ تقريراً قابلاً للمشاركة عن الجلسة.',
      },
    },
  },
]
