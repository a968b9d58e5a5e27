/*
 * Holds the bilingual words of the guide apart from the command explanations: the capability
 * cards, the tool profiles, the playbook pills and the fixed sentences. Nothing is computed here,
 * so the tool counts 40, 120 and 145 are written out in several places and have to be changed
 * together. The guide joins some sentences directly to a command word or a bold lead, and those
 * begin with a space that must stay. The fixed sentences are checked with satisfies, which demands
 * both languages yet keeps the exact keys, so a misspelt key in the guide fails to compile.
 */
import { Blocks, GraduationCap, type LucideIcon, SlidersHorizontal, Wrench } from 'lucide-react'
import type { Bilingual } from '../../../i18n/dictionary.ts'

/**
 * One card of the first section. The guide draws the icon as decoration, hidden from screen
 * readers, so the title and body must make sense without it.
 */
interface Capability {
  icon: LucideIcon
  /**
   * The English form is the React key of the card and must differ from that of the other cards.
   */
  title: Bilingual
  body: Bilingual
}

/**
 * Drawn in this order. The first two cards name tool counts in their prose, in English and in
 * Arabic: 145 in the first title, and 40, 120 and 145 in the second body. They do not follow the
 * profile table below when that changes.
 */
export const GUIDE_CAPABILITIES: readonly Capability[] = [
  {
    icon: Wrench,
    title: { en: '145 real tools', ar: '145 أداة حقيقية' },
    body: {
      en: 'Files, terminal, git, browser, documents, images, PDFs, SQLite and more — every call gated by your approval posture.',
      ar: 'ملفات وطرفية واعتماديات ومتصفح ومستندات وصور وملفات بي دي إف وقواعد بيانات وغيرها — كل استدعاء يخضع لإعدادات الموافقة لديك.',
    },
  },
  {
    icon: SlidersHorizontal,
    title: { en: 'Tool profiles', ar: 'ملفات الأدوات' },
    body: {
      en: 'Choose how many tools the model sees: essential (40), balanced (120) or full (145).',
      ar: 'اختر عدد الأدوات التي يراها النموذج: أساسي (40) أو متوازن (120) أو كامل (145).',
    },
  },
  {
    icon: GraduationCap,
    title: { en: 'Living Playbook', ar: 'الدليل الحيّ' },
    body: {
      en: 'Each run can distill what worked, what failed and your preferences into a versioned, per-workspace playbook.',
      ar: 'يمكن لكل تشغيل أن يلخّص ما نجح وما فشل وتفضيلاتك في دليل مُنسَّخ لكل مساحة عمل.',
    },
  },
  {
    icon: Blocks,
    title: { en: 'MCP & subagents', ar: 'وكلاء خارجيون وفروع' },
    body: {
      en: 'Connect real MCP servers to extend the toolset, and delegate focused work to background subagents.',
      ar: 'اربط خوادم خارجية حقيقية لتوسيع الأدوات، وكلّف وكلاء فرعيين بأعمال مركّزة في الخلفية.',
    },
  },
]

/**
 * Describes a profile to the reader and nothing more; editing an entry alters the card, not what
 * the model is given.
 */
interface ToolProfile {
  name: Bilingual
  /**
   * Text, not a number, as it goes straight to the conversion into the reader's numerals. It is
   * the React key as well, so two profiles with the same count would clash.
   */
  count: string
  note: Bilingual
}

/**
 * Runs from the fewest tools to the most, 40, 120, 145, and the cards keep that order. The last
 * count is the same total that the opening sentence of the guide and the first capability card
 * give.
 */
export const TOOL_PROFILES: readonly ToolProfile[] = [
  {
    name: { en: 'essential', ar: 'أساسي' },
    count: '40',
    note: {
      en: 'Leanest prompt — best for small or weak models.',
      ar: 'أخف نافذة سياق — الأنسب للنماذج الصغيرة أو الضعيفة.',
    },
  },
  {
    name: { en: 'balanced', ar: 'متوازن' },
    count: '120',
    note: { en: 'The default — a practical middle ground.', ar: 'الافتراضي — حل وسط عملي.' },
  },
  {
    name: { en: 'full', ar: 'كامل' },
    count: '145',
    note: {
      en: 'Every registered tool, for capable models.',
      ar: 'كل الأدوات المسجّلة، للنماذج القادرة.',
    },
  },
]

/**
 * Short labels shown as chips in the playbook section. The English word is the React key, so each
 * must be different.
 */
export const PLAYBOOK_PILLS: readonly Bilingual[] = [
  { en: 'worked', ar: 'ما نجح' },
  { en: 'failed', ar: 'ما فشل' },
  { en: 'preferences', ar: 'التفضيلات' },
  { en: 'recipes', ar: 'الوصفات' },
]

/** What the guide itself says, from its head to its foot. */
export const GUIDE = {
  eyebrow: { en: 'FIELD GUIDE', ar: 'دليل الميدان' },
  kicker: { en: 'WHAT VAVEDI CAN DO', ar: 'ما الذي يستطيع zurar فعله' },
  title: { en: 'The capability guide', ar: 'دليل الإمكانيات' },
  lede: {
    en: 'There are 145 registered tools, profiles that decide how many of them the model sees, a Living Playbook that learns from each run, and slash commands for the rest.',
    ar: 'هنا 145 أداة مسجّلة، وملفات أدوات تحدد كم يرى النموذج منها، ودليل حيّ يتعلّم من كل تشغيل، وأوامر الشرطة المائلة لما بقي.',
  },
  stamp: {
    en: 'You bring your own provider key.',
    ar: 'تستخدم مفتاح المزوّد الخاص بك.',
  },
  capabilities: { en: 'Real capabilities', ar: 'إمكانيات حقيقية' },
  commands: { en: 'Slash commands by purpose', ar: 'أوامر الشرطة المائلة حسب الغرض' },
  commandsNote: {
    en: 'Type them in the chat. Each does a real thing that you can check.',
    ar: 'اكتبها في المحادثة. كل أمر يفعل شيئاً حقيقياً يمكنك التحقق منه.',
  },
  profiles: { en: 'Tool profiles — why fewer tools helps', ar: 'ملفات الأدوات — لماذا الأدوات الأقل أفضل' },
  profilesNote: {
    en: "Every tool's schema travels with each request: about 87 KB at the full profile, roughly half the prompt. A small model is served better by fewer tools.",
    ar: 'مخطط كل أداة يُرسل مع كل طلب: نحو 87 كيلوبايت في الملف الكامل، أي قرابة نصف الموجّه. النموذج الصغير يعمل أفضل بأدوات أقل.',
  },
  profilesTip: {
    en: ' switches profiles instantly — no restart.',
    ar: ' يبدّل الملف فوراً — بلا إعادة تشغيل.',
  },
  playbook: { en: 'Living Playbook', ar: 'الدليل الحيّ' },
  playbookNote: {
    en: 'After a run, its lessons can be distilled into a versioned playbook of the workspace. Later runs read it as advice; it never overrides what you ask for.',
    ar: 'بعد التشغيل يمكن تلخيص دروسه في دليل مُنسَّخ لمساحة العمل. تقرأه التشغيلات اللاحقة كنصيحة، ولا يتقدّم أبداً على ما تطلبه.',
  },
  setup: { en: 'Recommended setup', ar: 'الإعداد الموصى به' },
  key: { en: 'Bring a key.', ar: 'أدخل مفتاحك.' },
  keyNote: {
    en: ' Add it on the providers page of the settings. It stays on this device.',
    ar: ' أضفه في صفحة المزوّدين من الإعدادات. يبقى على هذا الجهاز.',
  },
  modelNote: { en: ' tries another model that fits the task.', ar: ' يجرّب نموذجاً آخر يناسب المهمة.' },
  profileNote: {
    en: ' switches to essential or balanced when replies feel slow or confused.',
    ar: ' يبدّل إلى أساسي أو متوازن عندما تبدو الردود بطيئة أو مشوّشة.',
  },
  escape: { en: 'Escape closes this guide', ar: 'زر الإفلات يغلق هذا الدليل' },
  done: { en: 'Got it', ar: 'فهمت' },
} satisfies Record<string, Bilingual>
