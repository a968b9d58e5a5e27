import { pathToFileURL } from 'node:url'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { platform } from '../../../platform/index.ts'
import { readText } from '../../../services/files/readText.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, errLine, fsFault, notInstalled } from '../../toolkit/failures.ts'
import { resolveInWorkspace } from '../../toolkit/paths.ts'
import { shQuote } from '../../toolkit/quoting.ts'
import { approveReadPath } from '../../toolkit/secrets.ts'
import { markWebRead } from '../../web/fence.ts'
import { checkMarkup } from './a11yRules.ts'
import { webAddress } from './lighthouse.ts'

const TIMEOUT_MS = 120_000
const LOAD_MS = 25_000
const MAX_SHOWN = 60

/** A program that looks at a page in a browser. */
interface Engine {
  program: string
  install: string
  args(url: string): string[]
  /** A line for each problem in its report; null for a report of another form. */
  problems(report: unknown): string[] | null
}

const list = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []

/** In the order in which they are tried. */
const ENGINES: readonly Engine[] = [
  {
    program: 'axe',
    install: 'run "npm install -g @axe-core/cli"',
    args: (url) => [url, '--stdout'],
    problems(report) {
      const pages = list(Array.isArray(report) ? report : [report])
      if (!pages.some(({ violations }) => Array.isArray(violations))) return null
      return pages
        .flatMap(({ violations }) => list(violations))
        .map(({ id, impact, help, nodes }) => {
          const [first] = list(nodes)
          return `[${impact ?? 'unrated'}] ${id}: ${help} (${list(nodes).length} place(s), first: ${first?.target ?? '?'})`
        })
    },
  },
  {
    program: 'pa11y',
    install: 'run "npm install -g pa11y"',
    args: (url) => ['--reporter', 'json', url],
    problems: (report) =>
      Array.isArray(report)
        ? list(report).map(({ type, message, selector }) => `[${type}] ${message} (${selector})`)
        : null,
  },
]

/** What keeps people from using a page. */
export async function a11yAudit(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const url = webAddress(args.target)
  const path = url ? '' : resolveInWorkspace(args.target, ctx)
  if (!url && !/\.x?html?$/i.test(path))
    return coreFail(
      'a11y_audit',
      'the target is no page',
      'pass an http or https URL, or the path of an .html file',
    )
  if (path && !(await approveReadPath(path, ctx, 'a11y_audit'))) return denied(ctx)

  const asked = asString(args.engine) || 'auto'
  for (const engine of ENGINES.filter(({ program }) => ['auto', program].includes(asked))) {
    if (await versionOf(engine.program)) return auditWith(engine, url ?? pathToFileURL(path).href, ctx)
    if (asked !== 'auto') return notInstalled('a11y_audit', engine.program, engine.install)
  }
  if (url) return auditAddress(url, asked === 'auto', ctx)
  try {
    return ok(heuristic((await readText(path)).text, asked === 'auto'))
  } catch (error) {
    const { what, fix } = fsFault(error, path, 'read')
    return coreFail('a11y_audit', what, fix)
  }
}

/** By the markup that the page has once its scripts have run. */
async function auditAddress(url: string, isFallback: boolean, ctx: ToolContext): Promise<ToolOutcome> {
  if (!platform().canOpenPages())
    return coreFail(
      'a11y_audit',
      'without a desktop the page of an address can only be looked at by axe or pa11y',
      `${ENGINES[0]?.install}, or pass the path of the page's .html file`,
    )
  // The same as opening it in the agent's browser, and covered by the same rules.
  const payload = { command: `browser_navigate ${shQuote(url)}`, cwd: ctx.workspace }
  if (!(await ctx.approve({ kind: 'command', title: 'Audit a page', detail: url, payload })))
    return denied(ctx)
  try {
    const page = await platform().openPage({ width: 1366, height: 900 })
    const close = () => page.close()
    ctx.signal.addEventListener('abort', close, { once: true })
    try {
      await page.navigate(url, LOAD_MS)
      const markup = String(await page.evaluate('document.documentElement.outerHTML'))
      markWebRead(ctx, url, 'accessibility audit')
      return ok(heuristic(markup, isFallback))
    } finally {
      ctx.signal.removeEventListener('abort', close)
      close()
    }
  } catch (error) {
    return coreFail('a11y_audit', `the page could not be opened (${errLine(error)})`, 'check the address')
  }
}

async function auditWith(engine: Engine, url: string, ctx: ToolContext): Promise<ToolOutcome> {
  const { program } = engine
  const words = engine.args(url)
  const command = [program, ...words.map((word) => (/^[\w-]+$/.test(word) ? word : shQuote(word)))].join(' ')
  const request = { title: 'Audit a page', detail: command, payload: { command, cwd: ctx.workspace } }
  if (!(await ctx.approve({ kind: 'command', ...request }))) return denied(ctx)
  const options = { cwd: ctx.workspace, timeoutMs: TIMEOUT_MS, signal: ctx.signal }
  const run = await runProgram(program, words, options)
  // Their exit code tells of problems in the page too.
  const problems = engine.problems(reportIn(run.stdout))
  if (problems) return ok(told(`${program}: ${url}`, problems))
  const output = (run.stderr.trim() || run.stdout.trim()).slice(-1500)
  return fail(`a11y_audit: ${program} gave no report that can be read (exit code ${run.code}):\n${output}`)
}

function reportIn(output: string): unknown {
  try {
    return JSON.parse(output)
  } catch {
    return null
  }
}

function heuristic(html: string, isFallback: boolean): string {
  const why = isFallback
    ? 'neither axe nor pa11y is installed, so only the markup was checked'
    : 'the markup alone'
  const problems = checkMarkup(html).map(({ line, says, tag }) => `line ${line}: ${says} — ${tag}`)
  return told(`Heuristic (${why})`, problems)
}

const told = (head: string, problems: readonly string[]): string =>
  [
    `${head}\n${problems.length} problem(s)`,
    ...problems.slice(0, MAX_SHOWN).map((problem) => `- ${problem.slice(0, 300)}`),
    ...(problems.length > MAX_SHOWN ? ['… [truncated]'] : []),
  ].join('\n')
