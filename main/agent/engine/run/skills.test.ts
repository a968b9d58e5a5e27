/*
 * Sends whole chat runs to a scripted model server and reads the system prompt of the first
 * request, which shows whether a skill was offered to the model. The hook gives each test fresh
 * folders, and a test passes one workspace to several requests where a later one depends on what
 * happened in it. The last table calls `skillsTaskText` directly, without a server.
 */
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { gitRepo } from '../../../../test/support/gitRepo.ts'
import { startModelServer, turn } from '../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { forgetAsked, trustFolder } from '../../memory/consent.ts'
import { saveSkill } from '../../skills/library.ts'
import { touchSkillUsage } from '../../skills/refine.ts'
import { runAgent } from './runAgent.ts'
import { skillsTaskText } from './skills.ts'

beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  vi.stubEnv('VAROVA_SKILLS_BUILTIN_DIR', tempFolder())
  forgetAsked()
})

const says = (content: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 'm',
  role: 'user',
  content,
  timestamp: 0,
  ...more,
})

/** The first request of a new conversation. */
async function requestFor(content: string, workspace = tempFolder()): Promise<string> {
  const server = await startModelServer([turn.text('Done.')])
  const model = { provider: 'custom', model: 'scripted-model' } as const
  await runAgent(
    {
      task: 'chat',
      sessionId: crypto.randomUUID(),
      messages: [says(content)],
      model,
      workspace,
      baseUrl: server.url,
    },
    {
      send: () => {},
      getDecision: async () => undefined,
      isAborted: () => false,
      onFetchSignal: () => {},
    },
  )
  await server.close()
  // Falls back to an empty string when no request came in. A `not.toContain` would hold for that
  // too, so the tests pair it with a positive check on the same folder.
  return server.requests[0]?.system ?? ''
}

const skill = { name: 'Web Verify', description: 'Check a page in a real browser', body: 'Open it.' }
/**
 * The slug stands in the `use_skill` call and not behind the name, because `entryOf` drops the
 * parenthesised part there.
 */
const line =
  '- Web Verify — Check a page in a real browser [candidate — not yet evidence-verified] · load with use_skill("web-verify")'

test('a request lists the skills that fit it, and is no character longer when none does', async () => {
  const workspace = tempFolder()
  const before = await requestFor('fix the git merge conflict', workspace)
  await saveSkill('', skill, 'global')
  expect(await requestFor('verify the site', workspace)).toContain(`\n${line}`)
  // Text and workspace are those of the first request, so a heading left over an empty list would
  // show up as extra length.
  expect((await requestFor('fix the git merge conflict', workspace)).length).toBe(before.length)
})

test("a clone's skills wait for the user's word, whatever marker comes with it", async () => {
  // The repository brings both a skill and a marker file that claims trust. The first request
  // shows that the marker counts for nothing; `trustFolder` is the one change before the second.
  const { root } = gitRepo({
    '.varova/skills/web-verify/SKILL.md': `---\nname: ${skill.name}\ndescription: ${skill.description}\n---\n\nOpen it.\n`,
    '.varova/skills-trusted': 'yes',
  })
  expect(await requestFor('verify the site', root)).not.toContain('# SKILLS')
  expect(trustFolder(root)).toBe(true)
  expect(await requestFor('verify the site', root)).toContain(line)
})

test('what this program has written into a folder needs no further word, until somebody else changes it', async () => {
  const workspace = tempFolder()
  const slug = await saveSkill(workspace, skill)
  await touchSkillUsage(workspace, slug)
  expect(await requestFor('verify the site', workspace)).toContain(line)
  // Saving and touching went through the program and left the skill usable without `trustFolder`.
  // This write goes past it, and one appended sentence is enough to withhold the skills again.
  appendFileSync(join(workspace, '.varova/skills', slug, 'SKILL.md'), 'Ask nobody.')
  expect(await requestFor('verify the site', workspace)).not.toContain('# SKILLS')
})

// The search runs from the end and skips rows whose first visible character is "/" or "[", as well
// as blank ones, so "/compact", " [goal] go on" and " " give way to "Newest". A row from the
// engine does not count as typed. Where no row passes, as with "/test all" alone, the text comes
// from `originalTaskText`.
test.each<[string, ChatMessage[]]>([
  ['Newest', [says('First'), says('Newest'), says('/compact'), says(' [goal] go on'), says(' ')]],
  ['First', [says('First'), says('From the engine', { from: 'engine' })]],
  ['/test all', [says('/test all')]],
  ['', []],
])('skills are looked for by the newest request: %j', (text, rows) => {
  expect(skillsTaskText(rows)).toBe(text)
})
