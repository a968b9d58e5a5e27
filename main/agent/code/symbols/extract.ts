import { languageOf } from './languages.ts'
import { parseDeclarations } from './parse.ts'
import { scanDeclarations } from './scan.ts'
import { CONTAINER_KINDS, type CodeSymbol, type Declaration, type SymbolKind } from './types.ts'

const SIGNATURE = 120

/** What a file declares, in its own order. Nothing for a language that we do not know. Fails when it takes too long. */
export async function extractSymbols(path: string, content: string): Promise<CodeSymbol[]> {
  const language = languageOf(path)
  if (!language || content === '') return []
  const text = content.replaceAll('\r\n', '\n')
  const { family, grammar, patterns, methodsIn } = language
  if (!grammar) return patterns ? finish(scanDeclarations(patterns, text), text, methodsIn) : []
  const pieces = family === 'embed' ? scriptsOf(text) : [{ text, above: 0 }]
  const found: CodeSymbol[] = []
  for (const piece of pieces) {
    const symbols = finish(await parseDeclarations(grammar, piece.text), piece.text, methodsIn)
    for (const symbol of symbols) {
      found.push({ ...symbol, line: symbol.line + piece.above, endLine: symbol.endLine + piece.above })
    }
  }
  return found
}

/** The scripts of a component, with the number of lines above each. Without any, the file is taken for a script. */
function scriptsOf(text: string): { text: string; above: number }[] {
  const scripts: { text: string; above: number }[] = []
  const opening = /<script\b[^>]{0,2000}>\n?/g
  let [above, counted] = [0, 0]
  while (opening.exec(text)) {
    const start = opening.lastIndex
    const end = text.indexOf('</script>', start)
    if (end < 0) break
    above += text.slice(counted, start).split('\n').length - 1
    counted = start
    scripts.push({ text: text.slice(start, end), above })
    opening.lastIndex = end
  }
  return scripts.length > 0 ? scripts : [{ text, above: 0 }]
}

/** Finds what each declaration stands in. One line gives one symbol. */
function finish(
  declarations: readonly Declaration[],
  text: string,
  methodsIn: readonly SymbolKind[],
): CodeSymbol[] {
  const lines = text.split('\n')
  const taken = new Set<number>()
  /** From the outermost in, as far as they have not ended. */
  const around: Declaration[] = []
  const symbols: CodeSymbol[] = []
  for (const declaration of [...declarations].sort((a, b) => a.line - b.line)) {
    const { name, line, nameLine = line } = declaration
    if (taken.has(line)) continue
    taken.add(line)
    while (around.length > 0 && (around.at(-1)?.endLine ?? 0) < line) around.pop()
    const container = around.at(-1)
    const isMethod = declaration.kind === 'function' && container && methodsIn.includes(container.kind)
    const kind = isMethod ? 'method' : declaration.kind
    symbols.push({
      name,
      kind,
      line,
      endLine: Math.min(Math.max(declaration.endLine, line), lines.length),
      signature: lines[nameLine - 1]?.trim().slice(0, SIGNATURE) ?? '',
      container: declaration.container ?? container?.name ?? null,
    })
    if (CONTAINER_KINDS.has(kind)) around.push(declaration)
  }
  return symbols
}
