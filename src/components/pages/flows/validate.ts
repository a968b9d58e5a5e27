import type { FlowRecord } from '../../../../shared/learned/flows.ts'

export type FlowDraft = Pick<FlowRecord, 'name' | 'prompt' | 'scope'> & { id?: string | undefined }

/** Under which the page keeps what is typed. */
export const EDITOR = 'flow'

export const NAME_LENGTH = 80
const PROMPT_LENGTH = 20_000

/** The key of the text that says what is wrong; null when the flow can be saved. */
export function flowFault({ id, name, prompt }: FlowDraft, flows: readonly FlowRecord[]): string | null {
  const wanted = name.trim()
  const { length } = prompt.trim()
  if (!wanted) return 'flows.val.name'
  if (wanted.length > NAME_LENGTH) return 'flows.val.nameLen'
  if (length === 0) return 'flows.val.prompt'
  if (length > PROMPT_LENGTH) return 'flows.val.promptLen'
  const isTaken = flows.some((flow) => flow.id !== id && sameName(flow.name, wanted))
  return isTaken ? 'flows.duplicate' : null
}

const sameName = (a: string, b: string): boolean => a.trim().toLowerCase() === b.trim().toLowerCase()

const SUGGESTED_LENGTH = 40

/** A flow to begin with, for something that the user keeps asking for. */
export const draftOf = (text: string, workspace: string): FlowDraft => ({
  name: text.replace(/\s+/g, ' ').trim().slice(0, SUGGESTED_LENGTH),
  prompt: text,
  scope: workspace ? 'workspace' : 'global',
})
