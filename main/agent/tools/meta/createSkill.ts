/*
 * Turns the arguments of a tool call into a stored skill document and answers with the path it was
 * written to. Blank arguments are turned away first, then the document that would be written is
 * put to mayKeep, and only after a yes is it saved and the change event emitted. A refusal
 * therefore leaves neither a file nor an event behind.
 */
import { join } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { OwnSkillScope } from '../../../../shared/learned/skills.ts'
import { SKILL_FILE, serializeSkill } from '../../skills/document.ts'
import { freeSlug, saveSkill } from '../../skills/library.ts'
import { readSkillText, scopeRoot } from '../../skills/scopes.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { mayKeep } from './mayKeep.ts'

/** Saves a procedure for later sessions, in place of an earlier one of the same name. */
export async function createSkill(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // It asks nobody, so no approval stands between a run that may only read and the file.
  if (ctx.denyHint) return { ...fail(`Blocked: ${ctx.denyHint}`), refused: true }
  // The body keeps its outer whitespace and is trimmed only for the check below. An empty
  // description is let through.
  const skill = { name: word(args.name), description: word(args.description), body: asString(args.body) }
  if (skill.name === '') return fail('Missing required parameter: name')
  if (skill.body.trim() === '') return fail('Missing required parameter: body (the SKILL.md instructions)')
  // Whatever is not "global" after trimming and lowercasing, a missing scope included, counts as
  // workspace.
  const scope = word(args.scope).toLowerCase() === 'global' ? 'global' : 'workspace'
  try {
    // The await matters: without it a rejection in save would slip past this catch and reach the
    // caller as an error instead of an outcome.
    return await save(skill, scope, ctx)
  } catch (error) {
    return fail(`Failed to save skill: ${messageOf(error)}`)
  }
}

async function save(
  skill: { name: string; description: string; body: string },
  scope: OwnSkillScope,
  ctx: ToolContext,
): Promise<ToolOutcome> {
  const { workspace } = ctx
  const { name, description, body } = skill
  // This slug only serves the question, for its path and old text. The answer uses the slug that
  // saveSkill returns.
  const planned = freeSlug(workspace, scope, name)
  const isAllowed = await mayKeep(ctx, 'Save a skill', {
    path: fileOf(workspace, scope, planned),
    oldText: readSkillText(workspace, scope, planned) ?? '',
    newText: serializeSkill(name, description, {}, body),
  })
  if (!isAllowed) return denied(ctx)

  const slug = await saveSkill(workspace, skill, scope)
  ctx.emit({ type: 'skills_changed', scope })
  return ok(
    `[skill saved: "${name}" → ${scope} scope] ${fileOf(workspace, scope, slug)}\nThe SKILLS index will list it from the next run. It is now loadable via use_skill("${slug}").`,
  )
}

const fileOf = (workspace: string, scope: OwnSkillScope, slug: string): string =>
  join(scopeRoot(workspace, scope), slug, SKILL_FILE)

const word = (value: unknown): string => asString(value).trim()
