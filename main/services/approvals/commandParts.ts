const POSIX_TOKENS =
  /'[^']*'|"(?:\\[\s\S]|[^"\\])*"|\\[\s\S]|\$'|\$\{(?!\w+\})|<<|[<>]&|&>|>\||&&|\|\||(?<![^\s;&|<>])#|[\s\S]/g
const WINDOWS_TOKENS = /"[^"]*"|\^[\s\S]|[<>]&|&&|\|\||[\s\S]/g

const SEPARATORS = new Set(['&&', '||', ';', '|', '&', '\n'])
/**
 * Outside quotes these leave it open what the shell will run. A comment and a here-document are among them because an
 * apostrophe in them opens no quote.
 */
const OPAQUE = new Set(["$'", '${', '<<', '#', '`', '(', ')', "'", '"'])
const EXPANDED_IN_QUOTES = /`|\$\(|\$\{(?!\w+\})/
const COMPOUND =
  /^(?:if|then|elif|else|fi|for|while|until|do|done|case|esac|select|function|time|coproc|!|\[\[|[{}])(?:\s|$)/

export interface CommandParts {
  /** The commands of a chain, in order. */
  parts: string[]
  /** Whether these are certainly all that the shell will run: no substitution, no compound, no open quote. */
  complete: boolean
}

/** Takes a chained command apart at its separators outside quotes, as the shell of this system reads them. */
export function commandParts(command: string, windows = process.platform === 'win32'): CommandParts {
  const parts = ['']
  let complete = true
  for (const [token] of command.matchAll(windows ? WINDOWS_TOKENS : POSIX_TOKENS)) {
    if (SEPARATORS.has(token)) {
      parts.push('')
      continue
    }
    if (OPAQUE.has(token) || (!windows && expandsInQuotes(token))) complete = false
    parts.push(parts.pop() + token)
  }
  const commands = parts.map((part) => part.trim()).filter(Boolean)
  return { parts: commands, complete: complete && !commands.some((part) => COMPOUND.test(part)) }
}

const expandsInQuotes = (token: string): boolean =>
  token.startsWith('"') && EXPANDED_IN_QUOTES.test(token.replace(/\\[\s\S]/g, ''))
