/*
 * Holds display wording as two read-only lists and has no logic of its own. The chips stand in the
 * head of the welcome screen; the notes fill the release dialog, which numbers them by position,
 * so the first is drawn as 01. The order here is the order on screen. React keys come from a
 * chip's label and a note's English text, so neither may occur twice in its list.
 */
import type { Bilingual } from '../../i18n/dictionary.ts'

/**
 * The two fields are read differently: the label must be a key, since it goes through t, while the
 * hint goes through text, which takes both of its forms.
 */
interface Chip {
  /** Keys. */
  label: string
  /**
   * A string such as 'welcome.f4' is looked up; an object carries both languages in place and
   * needs no table entry.
   */
  hint: string | Bilingual
}

/** What the welcome screen says of the program in three words. */
export const WELCOME_CHIPS: readonly Chip[] = [
  { label: 'welcome.cap.multi', hint: 'welcome.f4' },
  { label: 'welcome.cap.mcp', hint: 'welcome.f5' },
  {
    label: 'welcome.cap.local',
    hint: {
      en: 'Local-first: keys are encrypted, code never leaves this device',
      ar: 'محلي أولاً: المفاتيح مشفّرة والكود لا يترك جهازك أبداً',
    },
  },
]

/** The release notes. */
export const WELCOME_CAPABILITIES: readonly Bilingual[] = [
  {
    en: '145 registered and tested tools: files, terminal, git, browser, documents, images, databases and more — with every call gated by your approval posture.',
    ar: '145 أداة مسجّلة ومختبَرة: الملفات والطرفية وgit والمتصفح والمستندات والصور وقواعد البيانات وغيرها — وكل استدعاء يمر عبر نمط الموافقات الذي تختاره.',
  },
  {
    en: 'Tool profiles: pick essential (40 tools), balanced (120, the default) or full (145). A leaner profile sends fewer schemas every request — the difference a weaker model needs.',
    ar: 'ملفات الأدوات: اختر الأساسي (40 أداة) أو المتوازن (120، وهو الافتراضي) أو الكامل (145). الملف الأخف يرسل مخططات أقل مع كل طلب — وهو الفرق الذي يحتاجه النموذج الأضعف.',
  },
  {
    en: 'Living Playbook: after a run, VAVEDI distills what worked, what failed and your preferences into a versioned, per-workspace playbook, fed back as advisory context so it gets better on your project over time.',
    ar: 'الدليل الحيّ: بعد كل تشغيل يستخلص zurar ما نجح وما فشل وتفضيلاتك في دليل ذي إصدارات لكل مساحة عمل، ويعيده سياقاً إرشادياً ليتحسّن أداؤه في مشروعك مع الوقت.',
  },
  {
    en: 'Real, verifiable capabilities: instant slash commands, real MCP servers, background subagents, a live preview that opens itself, and hardened security — key encryption, path jail and an IPC allowlist.',
    ar: 'قدرات حقيقية يمكن التحقق منها: أوامر مائلة فورية، وخوادم MCP حقيقية، ووكلاء فرعيون في الخلفية، ومعاينة حيّة تفتح نفسها، وأمان محصّن — تشفير المفاتيح وحصر المسارات وقائمة سماح لقنوات IPC.',
  },
  {
    en: 'Bring your own key only: no subscription and no monthly plan. Your key stays on this device and goes only to the provider you choose. Open the capability guide from the command palette anytime.',
    ar: 'مفتاحك الخاص فقط: بلا اشتراك ولا خطة شهرية. يبقى مفتاحك على هذا الجهاز ولا يُرسل إلا إلى المزوّد الذي تختاره. افتح دليل القدرات من لوحة الأوامر في أي وقت.',
  },
]
