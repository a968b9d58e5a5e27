import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { findBrowser } from '../../../platform/chromium/find.js'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { sanitizeSpawnEnv } from '../../../services/shell/spawnEnv.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, notInstalled } from '../../toolkit/failures.ts'
import { shQuote } from '../../toolkit/quoting.ts'

const TIMEOUT_MS = 180_000
/** A report holds pictures of the page. */
const MAX_OUTPUT = 50 * 1024 * 1024

const CATEGORIES = ['performance', 'accessibility', 'best-practices', 'seo']
const METRICS = {
  FCP: 'first-contentful-paint',
  LCP: 'largest-contentful-paint',
  TBT: 'total-blocking-time',
  CLS: 'cumulative-layout-shift',
}

/** How a page does in the eyes of Lighthouse, which loads it in a browser of its own. */
export async function lighthouse(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const url = webAddress(args.url)
  if (!url) return coreFail('lighthouse', 'the address is none of a web page', 'pass an http or https URL')
  const categories = asString(args.categories)
    .split(',')
    .map((name) => name.trim().toLowerCase())
    .filter(Boolean)
  if (!categories.every((name) => CATEGORIES.includes(name)))
    return coreFail('lighthouse', 'there is no such category', `choose among ${CATEGORIES.join(', ')}`)

  const words = [
    ...['--no-install', 'lighthouse', url, '--output=json', '--quiet'],
    // Chromium has no sandbox for root.
    `--chrome-flags=--headless=new${process.getuid?.() === 0 ? ' --no-sandbox' : ''}`,
    ...(categories.length > 0 ? [`--only-categories=${categories.join(',')}`] : []),
  ]
  const command = ['npx', ...words.map((word) => (/^[\w:/.=-]+$/.test(word) ? word : shQuote(word)))].join(
    ' ',
  )
  const request = { title: 'Run Lighthouse', detail: command, payload: { command, cwd: ctx.workspace } }
  if (!(await ctx.approve({ kind: 'command', ...request }))) return denied(ctx)

  const browser = findBrowser()
  const run = await runProgram('npx', words, {
    cwd: ctx.workspace,
    env: sanitizeSpawnEnv(browser ? { CHROME_PATH: browser } : {}),
    timeoutMs: TIMEOUT_MS,
    maxOutput: MAX_OUTPUT,
    signal: ctx.signal,
  })
  if (run.ended === 'failed' || /\bnpx canceled\b/.test(run.stderr))
    return notInstalled('lighthouse', 'lighthouse', 'run "npm install --save-dev lighthouse" in the project')
  const scores = scoresIn(run.stdout)
  if (scores) return ok([`Lighthouse: ${url}`, ...scores].join('\n'))
  const output = (run.stderr.trim() || run.stdout.trim()).slice(-1500)
  return fail(`lighthouse: no report that can be read came back (exit code ${run.code}):\n${output}`)
}

export function webAddress(given: unknown): string | null {
  const text = asString(given).trim()
  return /^https?:\/\//i.test(text) && URL.canParse(text) ? new URL(text).href : null
}

/** A line for each score and metric; null when this is no report, or that of a page that did not load. */
function scoresIn(output: string): string[] | null {
  const { categories, audits, runtimeError } = parseRecord(output) ?? {}
  if (!isRecord(categories) || !isRecord(audits) || runtimeError) return null
  const scores = Object.values(categories).filter(isRecord)
  const metrics = Object.entries(METRICS).flatMap(([name, id]) => {
    const audit = audits[id]
    return isRecord(audit) && audit.displayValue ? [`${name}: ${audit.displayValue}`] : []
  })
  return [
    ...scores.map(({ title, score }) =>
      typeof score === 'number' ? `${title}: ${Math.round(score * 100)}/100` : `${title}: no score`,
    ),
    ...metrics,
  ]
}
