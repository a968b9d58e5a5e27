import { isRecord } from '../../../../shared/base/isRecord.ts'
import { git } from '../../../services/git/run.ts'
import { redactCredentials } from '../../../services/safety/redact.ts'
import { type ProgramRun, runProgram } from '../../../services/shell/runProgram.ts'
import { GUARDED_GIT, withGitSettings } from '../../../services/shell/spawnEnv.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import type { ToolContext } from '../../toolkit/context.ts'

const TIMEOUT_MS = 60_000

/** A pull request or an issue. GitLab calls the first a merge request. */
export type Kind = 'pr' | 'issue'

export interface Draft {
  title: string
  body: string
  /** The branch that a pull request goes to; the repository's own when empty. */
  base?: string
  draft?: boolean
}

export interface Item {
  number: number
  title: string
  state: string
  url: string
}

type Place = Pick<ToolContext, 'workspace' | 'signal'>
type Reply<T> = ({ ok: true } & T) | { ok: false; error: string }

/** The command-line client of a place where projects are published. */
export interface Forge {
  program: 'gh' | 'glab'
  name: string
  /** Its own word for a pull request. */
  nouns: Record<Kind, string>
  install: string
  /** Behind the client's name and "pr list". */
  list(limit: number): string[]
  create(draft: Draft): { args: string[]; input?: string }
  /** How it names the fields of an item. */
  fields: Record<keyof Item, string>
}

// A text of the model's always stands in one word with its option, so that it can't be another one.
export const FORGES = {
  github: {
    program: 'gh',
    name: 'GitHub',
    nouns: { pr: 'pr', issue: 'issue' },
    install: 'install from https://cli.github.com then run: gh auth login',
    list: (limit) => ['--state=open', `--limit=${limit}`, '--json=number,title,state,url'],
    create: ({ title, body, base, draft }) => ({
      args: [
        `--title=${title}`,
        '--body-file=-',
        ...(base ? [`--base=${base}`] : []),
        ...(draft ? ['--draft'] : []),
      ],
      input: body,
    }),
    fields: { number: 'number', title: 'title', state: 'state', url: 'url' },
  },
  gitlab: {
    program: 'glab',
    name: 'GitLab',
    nouns: { pr: 'mr', issue: 'issue' },
    install: 'install from https://gitlab.com/gitlab-org/cli then run: glab auth login',
    list: (limit) => [`--per-page=${limit}`, '--output=json'],
    create: ({ title, body, base, draft }) => ({
      args: [
        ...[`--title=${title}`, `--description=${body}`, '--yes'],
        ...(base ? [`--target-branch=${base}`] : []),
        ...(draft ? ['--draft'] : []),
      ],
    }),
    fields: { number: 'iid', title: 'title', state: 'state', url: 'web_url' },
  },
} satisfies Record<string, Forge>

export const missingClient = ({ program, name, install }: Forge): string =>
  `${name} CLI (${program}) is not installed — ${install}`

export const isInstalled = async ({ program }: Forge): Promise<boolean> => (await versionOf(program)) !== null

/** The client that fits the repository's remote; without one that says it, the first that is installed. */
export async function forgeOf({ workspace }: Place): Promise<Forge | null> {
  const remotes = (await git(workspace, ['remote', '-v'])).stdout
  const named = Object.values(FORGES).find(({ name }) => remotes.toLowerCase().includes(name.toLowerCase()))
  if (named) return named
  for (const forge of Object.values(FORGES)) if (await isInstalled(forge)) return forge
  return null
}

/** What is open, the newest first. */
export async function listOpen(
  forge: Forge,
  kind: Kind,
  limit: number,
  place: Place,
): Promise<Reply<{ items: Item[] }>> {
  const run = await call(forge, [forge.nouns[kind], 'list', ...forge.list(limit)], place)
  if (run.code !== 0) return { ok: false, error: reasonOf(forge, run) }
  const items = itemsIn(run.stdout, forge.fields)
  return items ? { ok: true, items } : { ok: false, error: unreadable(forge, run) }
}

/** Opens a pull request from the current branch, or an issue. Nothing is pushed. */
export async function create(
  forge: Forge,
  kind: Kind,
  draft: Draft,
  place: Place,
): Promise<Reply<{ url: string }>> {
  const { args, input } = forge.create(draft)
  const run = await call(forge, [forge.nouns[kind], 'create', ...args], place, input)
  if (run.code !== 0) return { ok: false, error: reasonOf(forge, run) }
  const url = run.stdout.match(/https?:\/\/\S+/g)?.at(-1)
  return url ? { ok: true, url } : { ok: false, error: unreadable(forge, run) }
}

function call({ program }: Forge, args: string[], { workspace, signal }: Place, input?: string) {
  // The user is signed in with their own environment. Nobody is there to answer a question of the client's.
  const env = {
    ...withGitSettings(process.env, GUARDED_GIT),
    GH_PROMPT_DISABLED: '1',
    NO_PROMPT: '1',
    NO_COLOR: '1',
  }
  return runProgram(program, args, {
    cwd: workspace,
    env,
    timeoutMs: TIMEOUT_MS,
    signal,
    ...(input !== undefined && { input }),
  })
}

function itemsIn(answer: string, fields: Forge['fields']): Item[] | null {
  try {
    const rows: unknown = JSON.parse(answer)
    if (!Array.isArray(rows)) return null
    return rows.filter(isRecord).map((row) => ({
      number: Number(row[fields.number]),
      title: String(row[fields.title]),
      state: String(row[fields.state]),
      url: String(row[fields.url]),
    }))
  } catch {
    return null
  }
}

function reasonOf(forge: Forge, { ended, stdout, stderr }: ProgramRun): string {
  if (ended === 'failed') return missingClient(forge)
  if (ended === 'timeout') return `${forge.program} gave no answer within ${TIMEOUT_MS / 1000} seconds`
  const text = redactCredentials(
    stderr.trim() || stdout.trim() || `${forge.program} reported an error`,
  ).slice(-1500)
  const help = HELP.find(([pattern]) => pattern.test(text))?.[1](forge)
  return help ? `${text}\nFix: ${help}, then retry.` : text
}

/** What helps against the failures that everybody meets once. */
const HELP: readonly [RegExp, (forge: Forge) => string][] = [
  [/not a git repository/i, () => 'run git init, or open the folder of the project'],
  [/no git remotes|none of the git remotes|no remotes?\b/i, () => 'run git remote add origin <address>'],
  [
    /auth login|not logged in|unauthorized|authenticat|\b401\b/i,
    ({ program }) => `run ${program} auth login`,
  ],
  [/must first push|push the current branch/i, () => 'run git push -u origin HEAD'],
]

const unreadable = ({ program }: Forge, { stdout, stderr }: ProgramRun): string =>
  `the answer of ${program} could not be read: ${redactCredentials(stdout + stderr).slice(-1500)}`
