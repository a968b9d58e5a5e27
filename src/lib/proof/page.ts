/*
 * Writes collected proof data as one HTML document in English or Arabic. proofPageHtml picks the
 * texts, builds a section for each kind of content that is there, and puts them into a template
 * with the style sheet inlined. Titles, paths and other collected texts pass through escapeHtml
 * before they meet markup; the small helpers return finished markup.
 */
import { escapeHtml } from '../../../shared/base/text.ts'
import type { ProofPageData, ProofStats } from './collect.ts'
import style from './page.css?raw'

/**
 * The five names from edits to mcpCalls are looked up by the keys of ProofStats, so a new count
 * needs a label in both languages and a place in STATS.
 */
const PROOF_PAGE_TEXTS = {
  en: {
    proof: 'Proof of Work',
    generatedBy: 'Generated autonomously by VAVEDI',
    edits: 'file edits',
    commands: 'commands',
    documents: 'documents',
    screenshots: 'screenshots',
    mcpCalls: 'MCP calls',
    checklist: 'Task checklist',
    walkthrough: 'Final walkthrough (from the agent)',
    files: 'Files touched',
    pictures: 'Verification screenshots',
    footer: 'Locally generated proof page — every item is extracted from a real session transcript.',
  },
  ar: {
    proof: 'دليل التنفيذ',
    generatedBy: 'أُنتج آلياً بواسطة zurar',
    edits: 'تعديل ملف',
    commands: 'أمر تنفيذ',
    documents: 'مستند',
    screenshots: 'لقطة شاشة',
    mcpCalls: 'أداة MCP',
    checklist: 'قائمة المهام',
    walkthrough: 'جولة الختام (من الوكيل)',
    files: 'الملفات التي تم لمسها',
    pictures: 'لقطات التحقق',
    footer: 'صفحة أدلة مولّدة محلياً — كل عنصر هنا مستخرج من سجل جلسة حقيقية.',
  },
}

/**
 * The order in which the counts stand on the page; a count of zero is shown too.
 */
const STATS: readonly (keyof ProofStats)[] = ['edits', 'commands', 'documents', 'screenshots', 'mcpCalls']

/** The proof as one document that needs nothing else: no script, no other file. */
export function proofPageHtml(data: ProofPageData, language: string): string {
  // Any language but "ar" gets the English page, so the lookup below cannot miss.
  const lang = language === 'ar' ? 'ar' : 'en'
  const text = PROOF_PAGE_TEXTS[lang]
  const { title, model, stats, todos, walkthrough, screenshots, filesTouched } = data
  const done = todos.filter(({ status }) => status === 'completed').length
  // What is empty leaves false, null or an empty text here, which the filter in the template
  // drops, so no heading stands over nothing.
  const sections = [
    todos.length > 0 &&
      section(
        `${text.checklist} <small dir="ltr">${done}/${todos.length}</small>`,
        `<ul class="tasks">${todos.map(task).join('')}</ul>`,
      ),
    walkthrough &&
      section(
        text.walkthrough,
        `<div class="walkthrough" dir="auto">${escapeHtml(walkthrough).replace(/\r?\n/g, '<br>')}</div>`,
      ),
    screenshots.length > 0 &&
      section(text.pictures, `<div class="pictures">${screenshots.map(picture).join('')}</div>`),
    filesTouched.length > 0 &&
      section(
        text.files,
        `<ul class="files">${filesTouched.map((path) => `<li dir="ltr">${escapeHtml(path)}</li>`).join('')}</ul>`,
      ),
  ]
  // The first ten characters of the ISO date are the day in UTC, which can differ from the
  // reader's local day. An empty model is filtered out together with its separator.
  const meta = [
    `${text.proof} · <b dir="ltr">${data.dateIso.slice(0, 10)}</b>`,
    model && `<bdi>${escapeHtml(model)}</bdi>`,
    text.generatedBy,
  ]
  return `<!doctype html>
<html lang="${lang}" dir="${lang === 'ar' ? 'rtl' : 'ltr'}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)} — ${text.proof}</title>
<style>${style}</style>
</head>
<body>
<main>
<header><h1><bdi>${escapeHtml(title)}</bdi></h1><p>${meta.filter(Boolean).join(' · ')}</p></header>
<div class="stats">${STATS.map((stat) => `<div><b>${stats[stat]}</b><span>${text[stat]}</span></div>`).join('')}</div>
${sections.filter(Boolean).join('\n')}
<footer>${text.footer}</footer>
</main>
</body>
</html>
`
}

/**
 * Both arguments go in as markup, so a caller has to escape any text from the conversation first.
 */
const section = (heading: string, content: string): string =>
  `<section><h2>${heading}</h2>${content}</section>`

const task = ({ content, status }: ProofPageData['todos'][number]): string =>
  `<li class="${escapeHtml(status)}"><i>${status === 'completed' ? '✓' : ''}</i> <span dir="auto">${escapeHtml(content)}</span></li>`

/**
 * The label needs no escaping, as its type allows just "screen" and "preview".
 */
const picture = ({ label, dataUrl }: ProofPageData['screenshots'][number]): string =>
  `<figure><img src="${escapeHtml(dataUrl)}" alt="${label}"><figcaption>${label}</figcaption></figure>`

/** The name that it is saved under; one a minute. */
export const proofFileName = (now = Date.now()): string =>
  `varova-proof-${new Date(now).toISOString().slice(0, 16).replace(/[:T]/g, '-')}.html`
