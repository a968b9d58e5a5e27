/*
 * Lists and publishes pull requests and issues through the client program of a forge. Two of the
 * tools are tied to GitHub; gitPlatform takes the provider from its arguments or works it out from
 * the project. Creating follows one order throughout: check the title, check that the client is
 * installed, get the user's approval, then create. Listing asks for no approval here.
 */
import { asNumber, asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import {
  create,
  type Draft,
  FORGES,
  type Forge,
  forgeOf,
  type Item,
  isInstalled,
  type Kind,
  listOpen,
  missingClient,
} from './forge.ts'

const MAX_PULL_REQUESTS = 100

export async function createPullRequest(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // Only a literal true makes a draft; the text "true" doesn't. gitPlatform builds its Draft
  // without this flag.
  const draft = { ...draftOf(args), draft: args.draft === true }
  if (!draft.title) return fail('Missing required parameter: title')
  if (!(await isInstalled(FORGES.github))) return fail(missingClient(FORGES.github))
  if (!(await approveCreate(FORGES.github, 'pr', draft, ctx))) return denied(ctx)
  const made = await create(FORGES.github, 'pr', draft, ctx)
  return made.ok ? ok(`Pull request created: ${made.url}`) : fail(`PR creation failed: ${made.error}`)
}

export async function prStatus(_: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const found = await listOpen(FORGES.github, 'pr', MAX_PULL_REQUESTS, ctx)
  return found.ok ? ok(listed(found.items, 'pull requests')) : fail(`pr_status failed: ${found.error}`)
}

const DEFAULT_ITEMS = 10
const MAX_ITEMS = 30

interface Action {
  kind: Kind
  creates: boolean
  /** What it lists or makes, in words. */
  what: string
}

/**
 * The words fit the sentences they end up in: plural for "No open issues.", singular with a
 * capital for "Issue created: …".
 */
const ACTIONS: Record<string, Action> = {
  list_prs: { kind: 'pr', creates: false, what: 'pull requests' },
  create_pr: { kind: 'pr', creates: true, what: 'Pull request' },
  list_issues: { kind: 'issue', creates: false, what: 'issues' },
  create_issue: { kind: 'issue', creates: true, what: 'Issue' },
}

/** Pull requests and issues, wherever the project is published. */
export async function gitPlatform(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const action = ACTIONS[asString(args.action)]
  if (!action) return fail(`git_platform: action must be one of ${Object.keys(ACTIONS).join(' | ')}`)
  const { kind, creates, what } = action
  const draft = draftOf(args)
  if (creates && !draft.title) return fail('Missing required parameter: title')

  const { provider } = args
  // Any other provider, misspelled ones included, is ignored, and the forge is worked out from the
  // project.
  const forge = provider === 'github' || provider === 'gitlab' ? FORGES[provider] : await forgeOf(ctx)
  if (!forge || !(await isInstalled(forge))) {
    // With a known forge only its own client is named; with none, the clients of all forges are,
    // since either could be meant.
    const missing = (forge ? [forge] : Object.values(FORGES)).map(missingClient).join('; ')
    return fail(`git_platform: ${missing}, then retry. Nothing was run.`)
  }
  if (!creates) {
    // Whole numbers from 1 to 30: 0 becomes 1, 2.9 becomes 2 and 500 becomes 30.
    const limit = Math.min(
      Math.max(Math.trunc(asNumber(args.limit ?? undefined, DEFAULT_ITEMS)), 1),
      MAX_ITEMS,
    )
    const found = await listOpen(forge, kind, limit, ctx)
    return found.ok ? ok(listed(found.items, what)) : fail(`git_platform failed: ${found.error}`)
  }
  // Must stay before create, which publishes where others can read it.
  if (!(await approveCreate(forge, kind, draft, ctx))) return denied(ctx)
  const made = await create(forge, kind, draft, ctx)
  return made.ok ? ok(`${what} created: ${made.url}`) : fail(`git_platform failed: ${made.error}`)
}

/**
 * A title of spaces becomes empty and is refused by the callers. The body keeps its spaces and
 * line breaks as given.
 */
const draftOf = ({ title, body, base }: ToolArgs): Draft => ({
  title: asString(title).trim(),
  body: asString(body),
  base: asString(base).trim(),
})

/** Others will read it: the card shows every word. */
function approveCreate(
  { program, name, nouns }: Forge,
  kind: Kind,
  { title, body, base, draft }: Draft,
  ctx: ToolContext,
): Promise<boolean> {
  const command = `${program} ${nouns[kind]} create`
  const target = base ? ` → ${base}` : ''
  // The payload holds just the short command and its folder; title, body, target and the draft
  // mark are in the detail. A draft onto main adds " (draft) → main" to the command there.
  return ctx.approve({
    kind: 'command',
    title: `Publish on ${name}`,
    detail: `${command}${draft ? ' (draft)' : ''}${target}\n\n${title}\n\n${body}`,
    payload: { command, cwd: ctx.workspace },
  })
}

/**
 * Each item takes two lines, the second with its address alone. The number in the heading counts
 * the items fetched, so it can't exceed the limit asked for if listOpen keeps to it.
 */
function listed(items: readonly Item[], what: string): string {
  if (items.length === 0) return `No open ${what}.`
  const lines = items.flatMap(({ number, title, state, url }) => [
    `  #${number} [${state}] ${title}`,
    `        ${url}`,
  ])
  return [`Open ${what} (${items.length}):`, ...lines].join('\n')
}
