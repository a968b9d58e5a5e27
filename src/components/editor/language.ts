import { leafName } from '../../lib/paths.ts'

/** Ids of the editor's languages, each with the file endings that it stands for. */
const LANGUAGES: Readonly<Record<string, string>> = {
  typescript: 'ts tsx prisma',
  javascript: 'js jsx',
  json: 'json',
  css: 'css',
  scss: 'scss',
  less: 'less',
  html: 'html htm vue',
  markdown: 'md',
  python: 'py',
  ruby: 'rb',
  go: 'go',
  rust: 'rs',
  java: 'java',
  kotlin: 'kt',
  swift: 'swift',
  c: 'c h',
  cpp: 'cpp hpp',
  csharp: 'cs',
  php: 'php',
  shell: 'sh bash zsh makefile',
  yaml: 'yml yaml',
  ini: 'toml ini env',
  sql: 'sql',
  xml: 'xml svg',
  dart: 'dart',
  lua: 'lua',
  perl: 'pl',
  r: 'r',
  dockerfile: 'dockerfile',
  groovy: 'gradle',
}

const BY_ENDING = new Map(
  Object.entries(LANGUAGES).flatMap(([id, endings]) => endings.split(' ').map((ending) => [ending, id])),
)

/** The editor's language for a file. A name without an ending counts as one: "Makefile". */
export function languageForPath(path: string): string {
  const ending = leafName(path).split('.').at(-1) ?? ''
  return BY_ENDING.get(ending.toLowerCase()) ?? 'plaintext'
}
