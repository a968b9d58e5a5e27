import { join } from 'node:path'
import type { SkillMeta, SkillScope } from '../../../shared/learned/skills.ts'
import { replaceFile } from '../../services/files/replaceFile.ts'
import { logLine } from '../../services/log/log.ts'
import { learnable } from '../memory/learnable.ts'
import { isOwnSkill, noteOwnSkill } from '../memory/ownSkills.ts'
import { guardedSlug, readWhole, rewriteSkill, SKILL_FILE } from './document.ts'
import { folderToWrite } from './library.ts'
import { readSkillText, scopeOf, serializedSkillTx } from './scopes.ts'
import { recordSkillUsage, type SkillUsageEntry } from './usage.ts'

const REFINEMENTS_ENTRY_CAP = 15
const REFINEMENTS_CAP_CHARS = 6000
const TOPIC_CAP = 120
const SKILL_BODY_LINE_CAP = 200

/** Notes that a skill was loaded, in the ledger and in its document. Whoever loads it does not wait for this. */
export async function touchSkillUsage(
  workspace: string,
  slug: string,
  info: Partial<Pick<SkillUsageEntry, 'task' | 'outcome' | 'reason' | 'sessionId'>> = {},
  scope = scopeOf(workspace, slug),
): Promise<void> {
  if (!recordSkillUsage({ reason: 'use_skill', ...info, slug })) return
  if (!scope || scope === 'builtin') return
  await change(workspace, scope, slug.trim(), ({ meta }) => ({
    meta: { ...meta, uses: (meta.uses ?? 0) + 1, lastUsed: Date.now(), version: meta.version ?? 1 },
  }))
}

/** Adds what a run has taught about a skill. Answers its new version, or 0 when nothing was written. */
export async function appendSkillRefinement(
  workspace: string,
  slug: string,
  topic: string,
  refinement: string,
): Promise<number> {
  const name = guardedSlug(slug)
  const about = learnable(topic)?.slice(0, TOPIC_CAP).trim()
  const lesson = learnable(refinement)?.slice(0, REFINEMENTS_CAP_CHARS).trim()
  if (!name || !about || !lesson) return 0
  const scope = scopeOf(workspace, name) === 'global' ? 'global' : 'workspace'
  const written = await change(workspace, scope, name, ({ body, meta }) => ({
    meta: { ...meta, version: (meta.version ?? 1) + 1 },
    body: withRefinement(body, about, lesson),
  }))
  return written?.version ?? 0
}

const isBullet = (line: string): boolean => /^\s*-\s/.test(line)

/** A lesson on the same topic gives place to the new one; in a full section the oldest do. */
export function withRefinement(body: string, topic: string, lesson: string): string {
  const lines = body.split('\n')
  const at = lines.findIndex((line) => line.trim().toLowerCase() === '## refinements')
  const after = at < 0 ? [] : lines.slice(at + 1)
  const next = after.findIndex((line) => /^#{1,6}\s/.test(line.trim()))
  const tail = next < 0 ? [] : after.slice(next)
  const head = (at < 0 ? body : lines.slice(0, at).join('\n')).trimEnd()

  const same = `- ${topic.toLowerCase().slice(0, 40)}`
  const kept = (next < 0 ? after : after.slice(0, next)).filter(
    (line) => !line.trim().toLowerCase().startsWith(same),
  )
  while (kept.at(-1)?.trim() === '') kept.pop()
  const section = [...kept, `- ${topic} — ${lesson}`]
  const others = head.split('\n').length + 2 + tail.length
  // What the author wrote never gives place, however long it is.
  while (
    section.filter(isBullet).length > REFINEMENTS_ENTRY_CAP ||
    (others + section.length > SKILL_BODY_LINE_CAP && section.filter(isBullet).length > 1)
  )
    section.splice(section.findIndex(isBullet), 1)
  const rest = tail.length > 0 ? ['', ...tail] : []
  return [...(head ? [head, ''] : []), '## Refinements', ...section, ...rest].join('\n')
}

/** One document, read and written in one step. Null when there is none, or it can't be written. */
function change(
  workspace: string,
  scope: SkillScope,
  slug: string,
  step: (skill: ReturnType<typeof readWhole>) => { meta: SkillMeta; body?: string },
): Promise<SkillMeta | null> {
  return serializedSkillTx(async () => {
    const text = readSkillText(workspace, scope, slug)
    if (text === null) return null
    const { meta, body } = step(readWhole(text, slug))
    const folder = await folderToWrite(workspace, scope, slug)
    // What somebody else has written does not become ours by a stamp.
    const isOwn = scope === 'workspace' && isOwnSkill(workspace, slug)
    await replaceFile(join(folder, SKILL_FILE), rewriteSkill(text, slug, meta, body))
    if (isOwn) noteOwnSkill(workspace, slug)
    return meta
  }).catch((error) => {
    logLine('warn', 'skills', `The skill ${slug} could not be changed: ${error}`)
    return null
  })
}
