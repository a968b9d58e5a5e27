import { type FamilyName, languageOf } from './languages.ts'

/** Finds what each line names as an import, its first group or all that a function makes of it. */
type LineForm = RegExp | readonly [RegExp, (found: string) => string[]]

/** No import is longer. */
const READ = 1000

/** `import a, b as c` */
const eachName = (list: string): string[] =>
  list.split(',').map((name) => name.trim().split(/\s/, 1)[0] ?? '')

const SCRIPT: readonly RegExp[] = [
  /\b(?:import|export)\s+(?:type\s+)?(?:[\w$\s{},*]{1,2000}?\bfrom\s*)?["']([^"'\n]+)["']/g,
  /\bimport\s*\(\s*["'`]([^"'`\n]+)["'`]/g,
  /\brequire\s*\(\s*["'`]([^"'`\n]+)["'`]/g,
]

/** By line, the first form that fits. Markup and data import nothing. */
const FORMS: Partial<Record<FamilyName, readonly LineForm[]>> = {
  py: [[/^\s*import\s+([\w., ]+)/, eachName], /^\s*from\s+([\w.]+)\s+import\b/],
  jvm: [/^\s*import\s+["']([^"']+)["']/, /^\s*(?:import|using)\s+(?:static\s+)?([\w.*]+)\s*(?:;|$)/],
  cpp: [/^\s*#\s*include\s*[<"]([^>"]+)[>"]/],
  rs: [/^\s*(?:pub\s+)?use\s+([\w:]+)/],
  php: [/^\s*use\s+([\w\\]+)/, /^\s*(?:require|include)(?:_once)?\s*\(?\s*["']([^"']+)["']/],
  ruby: [/^\s*require(?:_relative)?\s*\(?\s*["']([^"']+)["']/],
  swift: [/^\s*(?:@testable\s+)?import\s+(\w[\w.]*)/],
  lua: [/^\s*(?:local\s+)?(?:[\w, ]+=\s*)?require\s*\(?\s*["']([^"']+)["']/],
  elixir: [/^\s*(?:alias|import|require|use)\s+([A-Z][\w.]*)/],
  r: [/^\s*(?:library|require|source)\s*\(?\s*["']?([\w./-]+)/],
  zig: [/@import\s*\(\s*"([^"]+)"\s*\)/],
  sh: [/^\s*(?:source|\.)\s+(\S+)/],
  style: [/@import\s+["']([^"']+)["']/, /\burl\(\s*["']?([^"')]+)/],
  html: [/<script\b[^>]*\ssrc\s*=\s*["']([^"']+)["']/i, /<link\b[^>]*\shref\s*=\s*["']([^"']+)["']/i],
  sql: [/^\s*(?:\\i|SOURCE)\s+(\S+)/i],
  ps: [/^\s*Import-Module\s+([\w.-]+)/i],
  docker: [/^\s*FROM\s+(?:--\S+\s+)*(\S+)/i],
  hs: [/^\s*import\s+(?:qualified\s+)?([A-Z][\w.]*)/],
  clj: [/^\s*\(\s*ns\s+([\w.-]+)/, /\[\s*([\w.-]+)/],
  scala: [/^\s*import\s+([\w.]+)/],
  objc: [/^\s*#\s*import\s*[<"]([^>"]+)[>"]/, /^\s*import\s+([\w.]+)/],
  pl: [/^\s*use\s+([\w:]+)/],
  graphql: [/^\s*#\s*import\s+["']([^"']+)["']/],
}

/** What a file imports, as it writes it; each once, in its own order. */
export function extractImports(path: string, text: string): string[] {
  const family = languageOf(path)?.family
  if (!family) return []
  const found = new Set(
    specifiers(family, text)
      .map((name) => name.trim())
      .filter(Boolean),
  )
  return [...found]
}

function specifiers(family: FamilyName, text: string): string[] {
  if (family === 'js' || family === 'embed')
    return SCRIPT.flatMap((form) => [...text.matchAll(form)].map(([, name = '']) => name))
  if (family === 'go') return goImports(text)
  const forms = FORMS[family]
  return forms ? text.split('\n').flatMap((line) => lineImports(forms, line.slice(0, READ))) : []
}

function lineImports(forms: readonly LineForm[], line: string): string[] {
  for (const form of forms) {
    const [pattern, all] = form instanceof RegExp ? [form, null] : form
    const name = pattern.exec(line)?.[1]
    if (name) return all ? all(name) : [name]
  }
  return []
}

/** They stand alone or in a block. */
function goImports(text: string): string[] {
  let isInBlock = false
  return text.split('\n').flatMap((line) => {
    const trimmed = line.trim()
    if (trimmed === 'import (') isInBlock = true
    else if (trimmed === ')') isInBlock = false
    const name = (isInBlock ? /"([^"]+)"/ : /^import\s+(?:[\w.]+\s+)?"([^"]+)"/).exec(trimmed)?.[1]
    return name ? [name] : []
  })
}

/** Whether an import names the module with this base: `./price.js?raw` and `app.core.price` both name `price`. */
export function specifierTargets(specifier: string, base: string): boolean {
  const path = (specifier.split(/[?#]/, 1)[0] ?? '').trim()
  const last = path.split('/').at(-1) ?? ''
  if (last.replace(/\.[A-Za-z0-9]+$/, '') === base) return true
  return !path.includes('/') && last.split('.').at(-1) === base
}
