import type { RepoWiki } from '../../../shared/learned/wiki.ts'
import { MAX_PAGES } from './store.ts'

export const PAGE_FILES = 8

const IN_LANGUAGE = {
  en: 'Write in clear, professional English (keep file paths and technical terms verbatim).',
  ar: 'اكتب كل النصوص بالعربية الفصحى المبسطة مع إبقاء أسماء الملفات والمصطلحات التقنية بالإنجليزية.',
}

export const wikiSystemPrompt = (language: RepoWiki['language']): string =>
  `You are a senior software architect writing a REPO WIKI — an architecture guide that helps a new engineer understand this codebase fast. Ground EVERY claim in the provided file snippets; never invent modules that are not evidenced. ${IN_LANGUAGE[language]} Output clean markdown with ## section headings. No preamble, no meta commentary.`

export const catalogPrompt = (inventory: string): string => `Here is the file inventory of the repository:

${inventory}

Design a wiki for this repo. Output ONLY a JSON object, no fences:
{"pages":[{"slug":"overview","title":"...","files":["rel/path.ts", ...]}, ...]}
Rules: the FIRST page must be slug "overview" (what this repo is, architecture map, how parts connect). Then up to ${MAX_PAGES - 1} topic pages (module deep-dives, data flow, setup/build, conventions). Every page lists the 1-${PAGE_FILES} most relevant file paths from the inventory.`

export const pagePrompt = (title: string, slug: string, sources: string): string =>
  `Write wiki page "${title}" (slug: ${slug}).

Relevant source files:

${sources}

Start with a # heading using the title. Explain what this part does, how it connects to the rest, and anything a new engineer would trip on. 200-450 words.`
