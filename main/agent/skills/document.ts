import type { SkillMeta } from '../../../shared/learned/skills.ts'

/** A skill as its `SKILL.md` has it: front matter between two lines of dashes, then the instructions. */
export interface ParsedSkill {
  name: string
  description: string
  body: string
  meta: SkillMeta
}

export const SKILL_FILE = 'SKILL.md'
const SKILL_DESC_CAP = 200
const SKILL_BODY_CAP = 12_000
const NAME_CAP = 80
const SLUG_CAP = 48

/** A skill as lists and the model get it. Never fails: what is missing has a stand-in. */
export function parseSkillMarkdown(raw: string, fallback: string): ParsedSkill {
  const skill = readWhole(raw, fallback)
  return {
    ...skill,
    name: skill.name.slice(0, NAME_CAP),
    description: skill.description.slice(0, SKILL_DESC_CAP),
    body: skill.body.slice(0, SKILL_BODY_CAP),
  }
}

/** The same with nothing cut, for whoever writes the document back. */
export function readWhole(raw: string, fallback: string): ParsedSkill {
  const { front, body } = partsOf(raw)
  const description = unquoted(fieldOf(front, 'description'))
  return {
    name: unquoted(fieldOf(front, 'name')) || /^# (.+)$/m.exec(body)?.[1]?.trim() || fallback.trim(),
    description: description || firstPlainLine(body),
    body,
    meta: metaOf(front),
  }
}

export function serializeSkill(name: string, description: string, meta: SkillMeta, body: string): string {
  const oneLine = (text: string) => text.replace(/\s*[\r\n]+\s*/g, ' ').trim()
  const head = [`name: ${oneLine(name)}`, `description: ${oneLine(description).slice(0, SKILL_DESC_CAP)}`]
  return documentOf([...head, ...metaLines(meta).map(([, line]) => line)].join('\n'), body)
}

/**
 * A document with other notes of the program, and another body when there is one. Whatever else its front matter says
 * stays as the author wrote it.
 */
export function rewriteSkill(raw: string, fallback: string, meta: SkillMeta, body?: string): string {
  const parts = partsOf(raw)
  const text = body ?? parts.body
  if (parts.front === null) {
    const { name, description } = readWhole(raw, fallback)
    return serializeSkill(name, description, meta, text)
  }
  const front = parts.front.split('\n')
  for (const [key, line] of metaLines(meta)) {
    const at = front.findIndex((old) => lineOf(key).test(old))
    front.splice(at < 0 ? front.length : at, 1, line)
  }
  return documentOf(front.join('\n'), text)
}

/** Why a document can't be taken in, in words for the user. Stricter than the reader, which finds a name for all. */
export function validateSkillMarkdown(raw: string): { ok: boolean; errors: string[] } {
  const errors = faultsOf(raw)
  return { ok: errors.length === 0, errors }
}

function faultsOf(raw: string): string[] {
  const { text, front, body } = partsOf(raw)
  if (!text) return ['SKILL.md is empty — nothing to import.']
  if (!text.startsWith('---')) return []
  if (front === null)
    return ['Frontmatter opens with "---" but the closing "---" line is missing — the SKILL.md is malformed.']
  const name = fieldOf(front, 'name')
  const errors: string[] = []
  if (name !== null && !unquoted(name)) errors.push('Frontmatter has an empty "name:" value.')
  if (name === null && !/^#\s+\S/.test(body))
    errors.push('Frontmatter has no "name:" and the body has no "# Heading" to fall back to.')
  if (!body) errors.push('SKILL.md has frontmatter but an empty body — there are no instructions to follow.')
  return errors
}

/** The folder of a skill with this name. A name without Latin letters and digits has none of its own. */
export const slugifySkillName = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, SLUG_CAP) || 'skill'

/** A slug from a caller, or null when it would lead anywhere but to a folder of the library. */
export function guardedSlug(slug: string): string | null {
  const trimmed = slug.trim()
  return !trimmed || trimmed === '.' || /\.\.|[\\/\0]/.test(trimmed) ? null : trimmed
}

interface Parts {
  text: string
  /** Null when the document has none, or never closes it. */
  front: string | null
  body: string
}

function partsOf(raw: string): Parts {
  const text = raw.replaceAll('\r\n', '\n').trim()
  const end = text.startsWith('---\n') ? text.indexOf('\n---', 4) : -1
  if (end < 0) return { text, front: null, body: text }
  return { text, front: text.slice(4, end), body: text.slice(end + 4).trim() }
}

const documentOf = (front: string, body: string): string => `---\n${front}\n---\n\n${body.trimEnd()}\n`

const lineOf = (key: string): RegExp => new RegExp(`^${key}[ \\t]*:[ \\t]*(.*)$`, 'm')

const fieldOf = (front: string | null, key: string): string | null =>
  lineOf(key)
    .exec(front ?? '')?.[1]
    ?.trim() ?? null

const unquoted = (value: string | null): string => (value ?? '').replace(/^["']|["']$/g, '').trim()

const firstPlainLine = (body: string): string =>
  body
    .split('\n')
    .map((line) => line.trim())
    .find((line) => line && !/^(?:#|---)/.test(line)) ?? ''

function metaOf(front: string | null): SkillMeta {
  const number = (key: string, shape: RegExp) => {
    const found = shape.exec(fieldOf(front, key) ?? '')?.[0]
    return found !== undefined && Number.isFinite(Number(found)) ? { [key]: Number(found) } : {}
  }
  return {
    ...number('uses', /^\d+/),
    ...number('lastUsed', /^\d+/),
    ...number('version', /^\d+/),
    ...number('score', /^[\d.]+/),
  }
}

function metaLines({ uses, lastUsed, version, score }: SkillMeta): [key: string, line: string][] {
  const whole = (least: number, value?: number) =>
    value === undefined || !Number.isFinite(value) ? undefined : Math.max(least, Math.trunc(value))
  const values = {
    uses: whole(0, uses),
    lastUsed: whole(0, lastUsed),
    version: whole(1, version),
    score: Number.isFinite(score) ? score : undefined,
  }
  return Object.entries(values).flatMap(([key, value]) =>
    value === undefined ? [] : [[key, `${key}: ${value}`] as [string, string]],
  )
}
