import { basename } from 'node:path'
import type { WikiSourceFile } from './scan.ts'

/** The pages that are put together from what a project is made of, without a model. */
export const PAGE_TEXTS = {
  en: {
    overview: 'Overview',
    description: "A wiki built automatically from this repository's real files.",
    glance: 'At a glance',
    scanned: 'Readable source files',
    docs: 'Markdown docs',
    sources: 'Source files (non-doc)',
    overviewNote: 'Built from the repository structure and package.json — no AI key required.',
    structure: 'Project structure',
    across: 'readable source files across',
    areaCount: 'top-level areas',
    areas: 'Top-level areas',
    files: 'files',
    notable: 'Notable files',
    scripts: 'Scripts & setup',
    scriptsIntro: 'Scripts exactly as declared in package.json:',
    scriptsNote: 'Nothing was executed — this is read-only.',
  },
  ar: {
    overview: 'نظرة عامة',
    description: 'دليل ويكي مُولَّد من ملفات المستودع الحقيقية.',
    glance: 'نظرة عامة',
    scanned: 'ملفات مصدر مقروءة',
    docs: 'ملفات توثيق',
    sources: 'ملفات مصدر (غير توثيق)',
    overviewNote: 'هذه الصفحة مبنية من بنية المستودع وبيانات package.json — بدون أي مفتاح ذكاء اصطناعي.',
    structure: 'بنية المشروع',
    across: 'ملف مصدر مقروء، موزّعة على',
    areaCount: 'مجلد',
    areas: 'المجلدات',
    files: 'ملف',
    notable: 'ملفات بارزة',
    scripts: 'الأوامر والإعداد',
    scriptsIntro: 'أوامر package.json كما هي في المستودع:',
    scriptsNote: 'لم يتم تنفيذ أي أمر — هذه قراءة فقط.',
  },
} as const

export type PageTexts = (typeof PAGE_TEXTS)[keyof typeof PAGE_TEXTS]

/** What `package.json` says of a project. */
export interface PackageInfo {
  name: string
  description: string
  scripts: [name: string, command: string][]
}

export interface Structure {
  /** Top-level folders with the number of their files, the largest first. */
  dirs: [name: string, count: number][]
  notable: string[]
  total: number
}

const MAX_AREAS = 30
const MAX_NOTABLE = 40

/** Documents have pages of their own, so they don't count here. */
export function structureSummary(files: readonly WikiSourceFile[]): Structure {
  const sources = files.map(({ rel }) => rel).filter((rel) => !/\.mdx?$/i.test(rel))
  const counts = new Map<string, number>()
  for (const rel of sources) {
    const area = rel.includes('/') ? rel.slice(0, rel.indexOf('/')) : '.'
    counts.set(area, (counts.get(area) ?? 0) + 1)
  }
  const dirs = [...counts].sort(([a, many], [b, more]) => more - many || a.localeCompare(b))
  return { dirs: dirs.slice(0, MAX_AREAS), notable: sources.slice(0, MAX_NOTABLE), total: sources.length }
}

interface Facts {
  workspace: string
  info: PackageInfo | null
  structure: Structure
  scanned: number
  docs: number
}

export const overviewPage = (texts: PageTexts, { workspace, info, structure, scanned, docs }: Facts) =>
  lines(
    `# ${info?.name || basename(workspace)}`,
    '',
    info?.description || texts.description,
    '',
    `## ${texts.glance}`,
    '',
    `- ${texts.scanned}: ${scanned}`,
    `- ${texts.docs}: ${docs}`,
    `- ${texts.sources}: ${structure.total}`,
    '',
    `> ${texts.overviewNote}`,
  )

export const structurePage = (texts: PageTexts, { dirs, notable, total }: Structure) =>
  lines(
    `# ${texts.structure}`,
    '',
    `${total} ${texts.across} ${dirs.length} ${texts.areaCount}.`,
    '',
    `## ${texts.areas}`,
    '',
    ...dirs.map(([name, count]) => `- \`${name}/\` — ${count} ${texts.files}`),
    '',
    `## ${texts.notable}`,
    '',
    ...notable.map((rel) => `- \`${rel}\``),
  )

export const scriptsPage = (texts: PageTexts, { scripts }: PackageInfo) =>
  lines(
    `# ${texts.scripts}`,
    '',
    texts.scriptsIntro,
    '',
    ...scripts.map(([name, command]) => `- \`${name}\` → \`${command}\``),
    '',
    `> ${texts.scriptsNote}`,
  )

const lines = (...all: string[]): string => all.join('\n')
