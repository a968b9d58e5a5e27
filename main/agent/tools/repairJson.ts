/**
 * Turns almost-JSON, as models write it, into JSON where a small change is enough. Nothing is invented:
 * quotes are replaced, a fence taken off, commas removed, an unfinished tail cut. The result is the best
 * attempt; whether it parses is the caller's question.
 */
export function repairToolArgsJson(raw: string): string {
  if (raw.trim() === '') return raw
  let text = raw.trim()
  for (const repair of REPAIRS) {
    if (parses(text)) return text
    text = repair(text)
  }
  return text
}

const REPAIRS: readonly ((text: string) => string)[] = [
  straightenQuotes,
  unwrapFence,
  doubleSingleQuotes,
  (text) => text.replace(/,\s*(?=[}\]])/g, ''),
  closeCutOffText,
]

function parses(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}

function straightenQuotes(text: string): string {
  return text.replace(/[\u201C\u201D\u201E]/g, '"').replace(/[\u2018\u2019]/g, "'")
}

function unwrapFence(text: string): string {
  const [, body = ''] = /```(?:json|varova-tool|tool)?([\s\S]*?)```/i.exec(text) ?? []
  return body.trim() || text
}

function doubleSingleQuotes(text: string): string {
  if (text.includes('"') || text.split("'").length % 2 === 0) return text
  return text.replace(/'([^']*)'/g, '"$1"')
}

/** Cuts the text after its last complete value and closes what is still open there. */
function closeCutOffText(text: string): string {
  let cut = 0
  let open = ''
  let openAtCut = ''
  const markCut = (end: number) => {
    cut = end
    openAtCut = open
  }
  // Strings are taken whole, so that brackets and commas inside them don't count.
  for (const { 0: token, 1: closingQuote, index } of text.matchAll(/"(?:\\[\s\S]|[^"\\])*("?)|[{}[\],]/g)) {
    if (token === '{' || token === '[') {
      open = (token === '{' ? '}' : ']') + open
    } else if (token === ',') {
      if (open !== '') markCut(index)
    } else if (token === '}' || token === ']') {
      open = open.slice(1)
      markCut(index + 1)
    } else if (closingQuote) {
      markCut(index + token.length)
    }
  }
  return cut === 0 ? text : text.slice(0, cut).replace(/,\s*$/, '') + openAtCut
}
