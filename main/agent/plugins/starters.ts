/*
 * Holds the built-in plugins as complete manifests, with the longer prompt bodies as constants
 * above them. installStarter finds one by its id and sends it through the same validation as a
 * manifest from a file or a download. A test requires that validation leaves each entry unchanged,
 * so names must be trimmed, prompt names in lower case, and `enabled` and the server ids written
 * out. Only the memory plugin has a server, so it is the one whose install may ask the user.
 */
import type { StarterInfo } from '../../../shared/learned/plugins.ts'
import type { PluginManifest } from './manifest.ts'

/**
 * `$ARGUMENTS` has no braces, so the template literal leaves it in the text as it stands.
 */
const RESEARCH = `Research the topic below thoroughly.

1. Search with at least 3 different queries (web_search), one of them for the opposite view.
2. Read the 3 most authoritative pages whole (web_fetch). Prefer primary sources to reports about them.
3. Write a digest: the facts, the numbers with their dates, where the sources disagree, and what stays open.

Every fact carries the address of its source. What you could not confirm is marked as unconfirmed.

Topic: $ARGUMENTS`

/**
 * Ends without a newline. The install test expects the command file to close with this last
 * sentence and a single newline, so a change to the sentence has to be made there too.
 */
const SHIP = `Bring the current changes into one clean commit.

1. Run the project's own checks (build, tests, types). Mend what fails, and run them again until they pass.
2. Look at the diff statistics. Leave out what does not belong to this change, and say what you left out.
3. Write one conventional commit message: type and scope, a subject in the user's language, and a body that says why.
4. Stage the files of this change by name, and commit.

Do not push.`

/**
 * Its prompt is called git-changelog because plain "changelog" is among the reserved words in
 * manifest.ts, and validation would refuse it.
 */
const CHANGELOG = `Read the last 30 commits (git log --oneline -30) and write a changelog for the people who use this project.

Group it under Added, Changed, Fixed and Removed, and leave out empty groups. One line for each entry, in words that a user understands, without commit hashes. Several commits for one thing are one entry; what nobody notices from outside is none.`

/** The plugins that come with the program. They are installed like any other. */
export const STARTER_PLUGINS: readonly PluginManifest[] = [
  {
    id: 'vavedi.starter-web',
    name: 'Web Pack',
    version: '1.0.0',
    author: 'VAVEDI',
    description: 'Slash prompt /research for deep web digests with their sources.',
    enabled: true,
    mcpServers: [],
    prompts: [{ name: 'research', description: 'Deep web research digest with sources', prompt: RESEARCH }],
  },
  {
    id: 'vavedi.starter-memory',
    name: 'Memory Pack',
    version: '1.0.0',
    author: 'VAVEDI',
    description:
      'Knowledge-graph memory MCP server (npx @modelcontextprotocol/server-memory) so the agent remembers entities across sessions.',
    enabled: true,
    mcpServers: [
      {
        id: 'memory',
        name: 'memory',
        transport: 'stdio',
        command: 'npx',
        args: ['-y', '@modelcontextprotocol/server-memory'],
        enabled: true,
      },
    ],
    prompts: [],
  },
  {
    id: 'vavedi.starter-git',
    name: 'Git Rituals',
    version: '1.0.0',
    author: 'VAVEDI',
    description:
      'Slash prompts for the daily git rituals: /ship (verify, commit, clean message), /git-changelog (conventional-changelog digest).',
    enabled: true,
    mcpServers: [],
    prompts: [
      { name: 'ship', description: 'Verify then commit with a clean conventional message', prompt: SHIP },
      {
        name: 'git-changelog',
        description: 'Generate a changelog digest from git history',
        prompt: CHANGELOG,
      },
    ],
  },
]

/**
 * Gives counts and names in place of the server settings and prompt bodies. For the git plugin
 * that is mcpCount 0, promptCount 2 and the names ship and git-changelog. A missing description
 * leaves the key out altogether, so it is not present as undefined.
 */
export const listStarters = (): StarterInfo[] =>
  STARTER_PLUGINS.map(({ id, name, version, description, mcpServers, prompts }) => ({
    id,
    name,
    version,
    ...(description !== undefined && { description }),
    mcpCount: mcpServers.length,
    promptCount: prompts.length,
    mcpNames: mcpServers.map((server) => server.name),
    promptNames: prompts.map((prompt) => prompt.name),
  }))
