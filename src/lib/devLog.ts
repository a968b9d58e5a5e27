/** Why the preview shows nothing. */
export interface PreviewError {
  reason: 'noWorkspace' | 'startFailed' | 'noPackage' | 'noDevScript' | 'noPython' | 'noCustom'
  detail?: string
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: colours start with one
const COLOURS = /\u001b\[[\d;]*[a-z]/gi

/** The output of a program that took us for a terminal, without the marks that set its colours. */
export const withoutColours = (text: string): string => text.replace(COLOURS, '')

/** A line of a server's output as the preview shows it. Records that the server printed are left out. */
export function cleanDevLogLine(line: unknown): string {
  if (typeof line !== 'string') return ''
  const text = withoutColours(line).replace(/\s+/g, ' ').trim()
  return /^[{[].*[}\]]$/.test(text) ? '' : text.slice(0, 200)
}

const REASONS: [RegExp, PreviewError['reason']][] = [
  [/no package\.json/i, 'noPackage'],
  [/no dev\/start\/serve script/i, 'noDevScript'],
  [/no python entry/i, 'noPython'],
  [/no custom preview command/i, 'noCustom'],
]

/** Why a development server did not start, by the words of the refusal. */
export const devPreviewErrorReason = (error: string): PreviewError['reason'] =>
  REASONS.find(([words]) => words.test(error))?.[1] ?? 'startFailed'
