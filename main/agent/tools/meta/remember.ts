/*
 * Stores a fact for later sessions or removes what matches a text. A new fact passes the filter of
 * learnable and the question of mayKeep, then goes either into the workspace memory or into the
 * user model, and is copied to the continuity store in both cases. Forgetting takes its own path
 * through takeBack, with the same question but without the filter.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import { updateMemory } from '../../../services/workspaceMemory.ts'
import { writeContinuityFact } from '../../memory/continuity/store.ts'
import { canForget, forget } from '../../memory/forget.ts'
import { learnable } from '../../memory/learnable.ts'
import { tell } from '../../memory/told.ts'
import { recordAgentNote } from '../../memory/userModel/learn.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { mayKeep } from './mayKeep.ts'
import { withFact } from './rememberedSection.ts'

/** Keeps a fact for every later session, about the project or about the user, or takes it back. */
export async function remember(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // It asks nobody, so no approval stands between a run that may only read and the file.
  if (ctx.denyHint) return { ...fail(`Blocked: ${ctx.denyHint}`), refused: true }
  const content = oneLine(asString(args.content))
  // Branches off before learnable, so a text that the filter would refuse to keep can still be
  // forgotten.
  if (word(args.action) === 'forget') return takeBack(content, ctx)
  if (content === '') return fail('Missing required parameter: content')
  const fact = learnable(content)
  if (!fact) return fail(NOT_KEPT)
  if (!(await mayKeep(ctx, 'Remember for later sessions', { newText: fact }))) return denied(ctx)
  tell()
  const kind = word(args.kind)
  // Either argument is enough: kind "feedback" leads to the user model even when the scope says
  // project.
  const isAboutUser = word(args.scope) === 'user' || kind === 'user' || kind === 'feedback'
  return isAboutUser ? keepOfUser(fact, kind) : keepOfProject(fact, kind, ctx)
}

export const NOT_KEPT =
  'Not recorded: this text names a credential, or reads like an order against the user. Fix: keep the plain fact, without either.'

async function keepOfProject(fact: string, kind: string, { workspace }: ToolContext): Promise<ToolOutcome> {
  try {
    // The change is handed over as a function, so updateMemory decides which text it is applied
    // to, and no copy read earlier can overwrite newer facts.
    await updateMemory(workspace, (memory) => withFact(memory, fact))
  } catch (error) {
    return fail(`Failed to write memory: ${messageOf(error)}`)
  }
  // A kind outside the map, a blank one included, is stored as "fact".
  const note = await copied(fact, { scope: 'project', workspace, kind: CONTINUITY_KINDS.get(kind) ?? 'fact' })
  return ok(`[remembered · project] ${fact.slice(0, 200)}${note}`)
}

async function keepOfUser(fact: string, kind: string): Promise<ToolOutcome> {
  // Only "feedback" becomes a correction. Any other kind, such as "decision" with the scope
  // "user", is noted as a preference.
  const noted = kind === 'feedback' ? 'correction' : 'preference'
  let isNew: boolean
  try {
    isNew = recordAgentNote(noted, fact)
  } catch (error) {
    return fail(`Failed to record: ${messageOf(error)}`)
  }
  // The copy is made even when the user model had nothing new to record.
  const note = await copied(fact, { scope: 'user', kind: noted })
  if (!isNew) return ok(`[dna: already recorded recently — no change]${note}`)
  return ok(`[remembered · ${kind === 'feedback' ? kind : 'user'}] ${fact}${note}`)
}

/**
 * Each key maps to itself, so the map serves as the list of kinds that are let through.
 */
const CONTINUITY_KINDS = new Map([
  ['correction', 'correction'],
  ['preference', 'preference'],
  ['decision', 'decision'],
  ['workflow', 'workflow'],
])

interface Copy {
  scope: 'user' | 'project'
  workspace?: string
  kind: string
}

/** Every fact that was told also stands among those that later runs are shown with their dates. */
async function copied(text: string, copy: Copy): Promise<string> {
  const written = await writeContinuityFact({
    ...copy,
    text,
    provenance: 'remember',
    source: 'remember tool',
  })
  // The main write is done by now, so a failed copy only adds a remark to the answer instead of
  // turning it into an error.
  return written.ok
    ? ''
    : `\n[continuity mirror skipped: ${written.error} — the primary memory write still succeeded.]`
}

async function takeBack(content: string, ctx: ToolContext): Promise<ToolOutcome> {
  if (content === '') return fail('Missing required parameter: content (what to forget)')
  // Checked before the question, so the user is not asked about something that would be refused
  // anyway.
  if (!canForget(content))
    return fail(`"${content}" is too short to forget: it takes three letters at least.`)
  // With an empty new text, the question shows the text to be forgotten.
  if (!(await mayKeep(ctx, 'Forget', { oldText: content, newText: '' }))) return denied(ctx)
  try {
    const removed = await forget(ctx.workspace, content)
    // Finding nothing is a success, as the text is not recorded either way.
    if (removed === 0) return ok(`[forget] nothing matching "${content.slice(0, 120)}" was recorded.`)
    const entries = removed === 1 ? 'entry' : 'entries'
    return ok(`[forgotten · ${removed} ${entries} removed] ${content.slice(0, 160)}`)
  } catch (error) {
    return fail(`Not everything could be forgotten: ${messageOf(error)}`)
  }
}

/**
 * Lowercases as well, so "Forget" and "USER" are understood. It is used for the choosing arguments
 * and not for the content, whose case is left alone here.
 */
const word = (value: unknown): string => asString(value).trim().toLowerCase()
