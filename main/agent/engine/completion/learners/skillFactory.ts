import { logLine } from '../../../../services/log/log.ts'
import { withoutSecrets } from '../../../../services/safety/credentials.ts'
import { emitDNAEvent } from '../../../memory/userModel/store.ts'
import type { ProviderMessage } from '../../../providers/types.ts'
import { parseSkillMarkdown } from '../../../skills/document.ts'
import { freeSlug, saveSkill } from '../../../skills/library.ts'
import { scanSkillFile } from '../../../skills/scan.ts'
import { scopeOf } from '../../../skills/scopes.ts'
import type { Run } from '../../run/run.ts'
import { runSubagent } from '../../subagents/inline.ts'
import { holdsOutsideWords } from './rows.ts'
import { transcriptTailForSkill } from './tail.ts'

const DESCRIPTION = 'Extract a reusable skill from this session'
const PROMPT = `From the session transcript below, extract ONE reusable skill that would help future sessions in this workspace (a repeatable procedure, convention, or gotcha-handling recipe — NOT a summary of this task).

Output ONLY the full SKILL.md content: a frontmatter block with \`name:\` (2-4 words) and \`description:\` (one sentence), followed by a concise markdown body (when to use, steps, verification). Keep it under 80 lines.

--- SESSION TRANSCRIPT ---
`
const MIN_BODY_CHARS = 80

/** Makes a skill of the way to a goal that was met. The user's own skills stay as they are. */
export async function makeSkill(run: Run, conversation: readonly ProviderMessage[]): Promise<void> {
  const { workspace, params } = run
  // Nobody looks at it before it is used, so no outsider may have had a word in it.
  if (holdsOutsideWords(run, conversation)) return
  const tail = transcriptTailForSkill(run, conversation)
  if (!tail) return
  const answer = await runSubagent(run, {
    agentId: 'skill-writer',
    description: DESCRIPTION,
    prompt: PROMPT + tail,
    withoutTools: true,
  })
  const skill = skillIn(answer)
  if (!skill || scopeOf(workspace, freeSlug(workspace, 'workspace', skill.name))) return

  const slug = await saveSkill(workspace, skill)
  emitDNAEvent('refined', { slug, name: skill.name, version: 1 })
  logLine('info', 'agent', `skill created (${params.sessionId}): ${skill.name} → .varova/skills/${slug}`)
}

/** The document in an answer; null for one that should not be kept. */
function skillIn(answer: string) {
  // So begins what a subagent says that has no answer.
  const text = answer.startsWith('(subagent') ? null : withoutSecrets(unfenced(answer))
  if (!text) return null
  const skill = parseSkillMarkdown(text, 'session-skill')
  const isSound = skill.body.trim().length >= MIN_BODY_CHARS && scanSkillFile(skill.name, text).length === 0
  return isSound ? skill : null
}

const unfenced = (text: string): string => /^\s*```\w*\n([\s\S]*)\n```\s*$/.exec(text)?.[1] ?? text
