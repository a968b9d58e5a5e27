import { messageOf } from '../../../../shared/base/messageOf.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import { updateMemory } from '../../../services/workspaceMemory.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { withFact, withoutFact } from './rememberedSection.ts'

/** Keeps a fact about the project for every later session in this workspace, or takes it back. */
export async function remember(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // It asks nobody, so no approval stands between a run that may only read and the file.
  if (ctx.denyHint) return { ...fail(`Blocked: ${ctx.denyHint}`), refused: true }
  const content = oneLine(asString(args.content))
  try {
    return word(args.action) === 'forget'
      ? await forget(content, ctx)
      : await keep(content, isAboutUser(args), ctx)
  } catch (error) {
    return fail(`Failed to write memory: ${messageOf(error)}`)
  }
}

async function keep(content: string, aboutUser: boolean, { workspace }: ToolContext): Promise<ToolOutcome> {
  if (content === '') return fail('Missing required parameter: content')
  if (aboutUser) {
    return fail(
      'Failed to record: the learned user model is not part of this version. Fix: re-emit with kind "project" to keep the fact in MEMORY.md.',
    )
  }
  // The file is shared with whoever has the project.
  const fact = redactSecrets(content)
  await updateMemory(workspace, (memory) => withFact(memory, fact))
  return ok(`[remembered · project] ${fact.slice(0, 200)}`)
}

async function forget(content: string, { workspace }: ToolContext): Promise<ToolOutcome> {
  if (content === '') return fail('Missing required parameter: content (what to forget)')
  let removed = 0
  await updateMemory(workspace, (text) => {
    const rest = withoutFact(text, content)
    removed = rest.removed
    return rest.memory
  })
  if (removed === 0) return ok(`[forget] nothing matching "${content.slice(0, 120)}" was recorded.`)
  const entries = removed === 1 ? 'entry' : 'entries'
  return ok(`[forgotten · ${removed} ${entries} removed] ${content.slice(0, 160)}`)
}

const isAboutUser = ({ scope, kind }: ToolArgs): boolean =>
  word(scope) === 'user' || ['user', 'feedback'].includes(word(kind))

const word = (value: unknown): string => asString(value).trim().toLowerCase()
