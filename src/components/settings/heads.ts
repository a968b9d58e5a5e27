/*
 * Holds the eyebrow, title and lede that stand over each settings page, in one table keyed by
 * section. Three small builders cover the usual patterns: all texts derived from the id, a literal
 * number in front, or an eyebrow key derived from the id with the rest given. Where a page departs
 * from its pattern in one text, the builder's result is spread first and the differing title
 * written after it, since the later property wins.
 */
import type { Text } from '../../i18n/dictionary.ts'

interface Head {
  /** The number that goes in front of the title, or a text of its own. */
  eyebrow: string
  /**
   * Either a dictionary key or a pair of texts given on the spot, one for each language; the table
   * uses both forms.
   */
  title: Text
  lede: Text
}

/** A page whose texts all follow its id. */
const own = (id: string): Head => ({
  eyebrow: `s1.eyebrow.${id}`,
  title: `settings.nav.${id}`,
  lede: `settings.${id}.desc`,
})

/**
 * The eyebrow is shown as a number and not derived from the id, so it has to be kept right by
 * hand. It does not identify a page: mcp and providers both carry 04. Where a lede names another
 * page's number, as that of providers does with 03 for the models, both have to change together.
 */
const numbered = (eyebrow: string, title: string, lede: Text): Head => ({ eyebrow, title, lede })

/** One whose eyebrow has a name of its own. */
const late = (id: string, title: string, lede: string): Head => ({ eyebrow: `s4.${id}.eyebrow`, title, lede })

/** What stands over each page. The numbers are those of the eyebrows, not of the section list. */
export const HEADS = {
  general: own('general'),
  appearance: own('appearance'),
  notifications: own('notifications'),
  voice: { ...own('voice'), title: { en: 'Voice input', ar: 'الإدخال الصوتي' } },
  agent: own('agent'),
  privacy: { ...own('privacy'), title: 'settings.nav.privacySecurity' },
  memory: numbered('02', 'settings.nav.memory', {
    en: 'Skills earn trust through verified runs; memory carries what the agent learned between them.',
    ar: 'المهارات تكتسب الثقة بالتشغيلات الموثّقة، والذاكرة تحمل ما تعلّمه الوكيل بينها.',
  }),
  mcp: numbered('04', 'settings.nav.mcp', {
    en: 'Model Context Protocol servers plug external tools into the agent — status and safety live here.',
    ar: 'خوادم بروتوكول سياق النماذج تضيف أدوات خارجية للوكيل — الحالة والأمان هنا.',
  }),
  plugins: numbered('05', 'set.group.plugins', {
    en: 'Capability packs: MCP servers, slash commands and skills bundled as one installable JSON.',
    ar: 'حزم قدرات: خوادم MCP وأوامر مائلة ومهارات في ملف JSON واحد قابل للتثبيت.',
  }),
  models: numbered('03', 'settings.nav.models', 'settings.models.desc'),
  providers: numbered('04', 'settings.nav.providers', {
    en: 'Connect providers with your own API keys — the active model lives in 03 — Models.',
    ar: 'اربط مزوّدين بمفاتيح API خاصة بك — النموذج النشط في ٠٣ — النماذج.',
  }),
  apiServer: numbered('06', 'set.group.apiServer', 'apiserver.desc'),
  remote: numbered('07', 'set.group.remote', {
    en: 'Control the agent from your phone over your local network — QR pairing, live feed, approvals.',
    ar: 'تحكم بالوكيل من هاتفك عبر شبكتك المحلية — إقران برمز QR وبث حي وموافقات.',
  }),
  preview: numbered('08', 'set.group.preview', 'settings.preview.desc'),
  editor: numbered('09', 'set.group.editor', 'settings.editor.desc'),
  terminal: numbered('10', 'set.group.terminal', 'settings.terminal.desc'),
  git: late('git', 'settings.nav.git', 'settings.git.desc'),
  shortcuts: late('shortcuts', 'settings.nav.shortcuts', 'settings.shortcuts.desc'),
  advanced: late('advanced', 'settings.nav.advanced', 'settings.advanced.desc'),
  evidence: late('evidence', 'set.group.evidence', 'set.group.evidence.desc'),
  feedback: late('feedback', 'feedback.title', 'feedback.intro'),
  updates: late('updates', 'set.updates.title', 'set.updates.desc'),
  logs: late('logs', 'set.group.logs', 'set.group.logs.desc'),
  approvals: late('approvals', 'set.group.approvals', 'settings.approvals.desc'),
} satisfies Record<string, Head>

/**
 * The table is checked with satisfies and not annotated as a Record, so its keys stay literal.
 * This type is therefore the exact set of sections with a head, and a misspelt one fails to
 * compile.
 */
export type HeadedSection = keyof typeof HEADS
