const DEFAULT_TOOL_PROFILE = 'balanced'
const WEAK_SIZE = 3

const WEAK_NAMES = /\b(haiku|gemma|tinyllama2?|phi[ -]?2)\b/
const WEAK_TAG = /\bqwen[\w.-]*:(0\.5|1\.5|3)b\b/
/** A number of parameters, in thousands of millions: the "7b" of "llama-7b". */
const SIZE_TAG = /(?:^|[-_/:])(\d+(?:\.\d+)?)b(?![a-z\d])/

const CLAUDE_VERSION = /(?<!\d)([4-9]|45|55)(?![a-z\d])/
const STRONG_NAMES = [
  /\b(opus|sonnet)\s*[-_.]?\s*(45|4[.-]5|[5-9])\b/,
  /\bgpt[-_ ]?[5-9]\b/,
  /\bo\d\b/,
  /\bdeepseek[-_ ]?r1\b/,
  /\br1\b/,
  /\bqwen3[-_ ]?max\b/,
  /\bgrok[-_ ]?4\b/,
]

/** A small model, which chooses badly among many tools. */
export function isWeakModelId(modelId = ''): boolean {
  const id = modelId.toLowerCase()
  const size = SIZE_TAG.exec(id)?.[1]
  return WEAK_NAMES.test(id) || WEAK_TAG.test(id) || (size !== undefined && Number(size) <= WEAK_SIZE)
}

/** A frontier model. */
export function isStrongModelId(modelId = ''): boolean {
  const id = modelId.toLowerCase()
  if (isWeakModelId(id)) return false
  return (
    (/\bclaude\b/.test(id) && CLAUDE_VERSION.test(id)) ||
    (/\bgemini\b/.test(id) && /2\.[5-9]|3\./.test(id)) ||
    STRONG_NAMES.some((name) => name.test(id))
  )
}

/** The tool profile a run offers: the user's own choice, or for "balanced" one that fits the model. */
export function salientToolProfile(configured: string | undefined, modelId: string): string {
  const profile = configured ?? DEFAULT_TOOL_PROFILE
  if (profile !== DEFAULT_TOOL_PROFILE) return profile
  if (isWeakModelId(modelId)) return 'core'
  return isStrongModelId(modelId) ? 'full' : profile
}
