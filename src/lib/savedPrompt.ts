import { estimateTokens } from './usage.ts'

/* What there is to tell of a prompt that the user has saved, and how the agent gets it. */

const AI_PROMPT_OPEN = '[SAVED PROMPT — follow these instructions exactly]'
const AI_PROMPT_CLOSE = '[/SAVED PROMPT — carry out every step before improvising]'

/** The text between two lines that tell the agent to follow it. */
export function formatPromptForAI(text: string): string {
  const said = text.trim()
  return said && `${AI_PROMPT_OPEN}\n${said}\n${AI_PROMPT_CLOSE}\n`
}

const MAX_VARIABLES = 3
const MAX_VARIABLE_NAME = 40

/** What stands between double braces, for the user to replace: the first three names, each once in any letter case. */
export function promptVariables(text: string): string[] {
  const names = new Map<string, string>()
  for (const [, inside = ''] of text.matchAll(/\{\{([^{}]*)\}\}/g)) {
    const name = inside.trim()
    if (!name || name.length > MAX_VARIABLE_NAME || names.has(name.toLowerCase())) continue
    names.set(name.toLowerCase(), name)
    if (names.size === MAX_VARIABLES) break
  }
  return [...names.values()]
}

export const lineCount = (text: string): number => text.split(/\r?\n/).length

/** About how many tokens a model will count. */
export const estimatedTokens = (text: string): number => estimateTokens(text.trim().length)
