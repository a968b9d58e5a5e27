/** More than this is not rated, and so not run: every pattern would have to read it. */
export const MAX_COMMAND = 16_000

/** A command line as it stands, and as the shell takes it: `r\m`, `"rm"` and `/bin/rm` are all `rm`. */
export function commandForms(command: string): string[] {
  const text = command.slice(0, MAX_COMMAND)
  const plain = plainCommand(text)
  return plain === text ? [text] : [text, plain]
}

/** The parts of a command line in each of its forms, without regard to quotes, and behind them the whole line. */
export const segmentsOf = (command: string): string[] =>
  commandForms(command).flatMap((form) => [
    ...form
      .split(/&&|\|\||[;\n|]/)
      .map((part) => part.trim())
      .filter(Boolean),
    form,
  ])

const QUOTED = /'([^']*)'|"((?:\\[\s\S]|[^"\\])*)"|\\([\s\S])/g
const PROGRAM_FOLDER = /(?<![^\s|;&(<"'`])\/(?:[\w.-]+\/)*s?bin\/(?=\w)/g
/** `git -C folder push` pushes too. */
const GIT_OPTIONS = /\b(git[ \t]+)(?:-c[ \t]+\S+[ \t]+|-(?!c[ \t])\S+[ \t]+)+/gi

const plainCommand = (command: string): string =>
  withoutQuotes(command)
    .replace(/\$(?:IFS\b|\{IFS\})/g, ' ')
    .replace(PROGRAM_FOLDER, '')
    .replace(GIT_OPTIONS, '$1')
    .replace(/[ \t]+/g, ' ')

/** Quotes around several words stay: a text that speaks of `rm -rf` does not run it. */
function withoutQuotes(text: string): string {
  return text.replace(QUOTED, (whole, single?: string, double?: string, escaped?: string) => {
    if (escaped !== undefined) return escaped === '\n' ? '' : escaped
    const inner = single ?? double ?? ''
    if (!/[\s|;&]/.test(inner)) return inner
    const quote = whole.charAt(0)
    return `${quote}${withoutQuotes(inner)}${quote}`
  })
}
