const POSIX_TOKENS =
  /(?:(?<![^ \t\n;&|])\d+)?(?:(?:&>>?|>>?|>\||>&)[ \t]*\/dev\/(?:null|stdout|stderr)|>&[\d-])(?![^ \t\n;&|])|'[^']*'|"(?:\\[\s\S]|[^"\\])*"|\\[\s\S]|\$'|\$\{(?!\w+\})|<<|[<>]&|&>|>\||&&|\|\||(?<![^\s;&|<>])#|[\s\S]/g
const WINDOWS_TOKENS = /\d?>>?[ \t]*nul(?![^ \t\n&|])|\d?>&\d|"[^"]*"|\^[\s\S]|[<>]&|&&|\|\||[\s\S]/gi

const SEPARATORS = new Set(['&&', '||', ';', '|', '&', '\n'])
/** The shell knows no others: a no-break space belongs to its word. */
const BLANKS = new Set([' ', '\t'])
/**
 * Outside quotes these leave it open what the shell will run. A comment and a here-document are among them because an
 * apostrophe in them opens no quote.
 */
const OPAQUE = new Set(["$'", '${', '<<', '#', '`', '(', ')', "'", '"'])
const EXPANDED_IN_QUOTES = /`|\$\(|\$\{(?!\w+\})/
/** What is thrown away or joins another stream goes into no file. */
const TO_A_STREAM = /^\d*&?>.*[\w-]$/is
const ASSIGNMENT = /^\w+(?:\[[^\]]*\])?\+?=/
const COMPOUND =
  /^(?:if|then|elif|else|fi|for|while|until|do|done|case|esac|select|function|time|coproc|!|\[\[|[{}])$/

export interface CommandPart {
  /** As the program gets them: without quotes, the program itself first. */
  words: string[]
  /** Whether that is all: no variable is set for it, and it reads from no file and writes into none by itself. */
  isBare: boolean
}

export interface CommandParts {
  /** The commands of a chain, in order. */
  parts: CommandPart[]
  /** Whether these are certainly all that the shell will run: no substitution, no compound, no open quote. */
  complete: boolean
}

/** Takes a chained command apart at its separators outside quotes, as the shell of this system reads them. */
export function commandParts(command: string, windows = process.platform === 'win32'): CommandParts {
  const parts: CommandPart[] = []
  let part: CommandPart = { words: [], isBare: true }
  let word: string | null = null
  let complete = true
  const endWord = () => {
    if (word !== null && part.words.length === 0 && ASSIGNMENT.test(word)) part.isBare = false
    else if (word !== null) part.words.push(word)
    word = null
  }
  const endPart = () => {
    endWord()
    if (part.words.length > 0 || !part.isBare) parts.push(part)
    part = { words: [], isBare: true }
  }

  for (const [token] of command.matchAll(windows ? WINDOWS_TOKENS : POSIX_TOKENS)) {
    if (SEPARATORS.has(token)) endPart()
    else if (BLANKS.has(token) || TO_A_STREAM.test(token)) endWord()
    else if (/^&?[<>]/.test(token)) {
      endWord()
      part.isBare = false
      if (token === '<<') complete = false
    } else {
      if (OPAQUE.has(token) || (!windows && expandsInQuotes(token))) complete = false
      word = (word ?? '') + (windows ? unquotedOnWindows(token) : unquoted(token))
    }
  }
  endPart()
  return { parts, complete: complete && !parts.some(({ words: [head = ''] }) => COMPOUND.test(head)) }
}

const expandsInQuotes = (token: string): boolean =>
  token.startsWith('"') && EXPANDED_IN_QUOTES.test(token.replace(/\\[\s\S]/g, ''))

const unquotedOnWindows = (token: string): string =>
  token.startsWith('^') ? token.slice(1) : token.replaceAll('"', '')

function unquoted(token: string): string {
  if (token === '\\\n') return ''
  if (token.length === 1) return token
  if (token.startsWith("'")) return token.slice(1, -1)
  if (token.startsWith('"')) return token.slice(1, -1).replace(/\\(["$`\\])|\\\n/g, '$1')
  return token.startsWith('\\') ? token.slice(1) : token
}
