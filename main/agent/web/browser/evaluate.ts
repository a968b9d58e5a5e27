import { sleepAbortable } from '../../../../shared/base/async.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { browserTool, titleLine } from './context.ts'

/* Running JavaScript in a page, and reading its console. */

const SETTLE_MS = 250
const RESULT_CHARS = 8000
const OUTPUT_CHARS = 4000
const CONSOLE_LINES = 60

export const browserEval = browserTool('browser_eval', async ({ args, ctx, page }) => {
  const expression = asString(args.expression)
  const refusal = await refused('browser_eval', 'Evaluate JavaScript in page', expression, ctx)
  return refusal ?? ok(resultText(await page().evaluate(expression)))
})

export const browserConsoleEval = browserTool('browser_console_eval', async ({ args, ctx, page }) => {
  const expression = asString(args.expression)
  const title = 'Evaluate JavaScript in page (console)'
  const refusal = await refused('browser_console_eval', title, expression, ctx)
  if (refusal) return refusal
  const opened = page()
  const newLines = opened.logs.consoleFromNow()
  const result = resultText(await opened.evaluate(expression))
  await sleepAbortable(SETTLE_MS, ctx.signal)
  const output = newLines().join('\n').slice(0, OUTPUT_CHARS)
  return ok(
    output
      ? `${result}\n\nConsole output during evaluation:\n${output}`
      : `${result}\n(no console output during evaluation)`,
  )
})

export const browserConsole = browserTool('browser_console', async ({ page }) => {
  const opened = page()
  const { url, title } = await opened.summarize()
  const lines = opened.logs.consoleTail(CONSOLE_LINES)
  return ok(
    [
      url,
      titleLine(title),
      '',
      ...(lines.length > 0
        ? [`Console (last ${lines.length} message(s)):`, ...lines]
        : ['No console messages captured yet.']),
      'Tip: browser_console_eval runs JS and shows BOTH the value and any console output it produced.',
    ].join('\n'),
  )
})

/** A script can do whatever the page can, as whoever is signed in there: the user decides each time. */
async function refused(
  command: string,
  title: string,
  expression: string,
  ctx: ToolContext,
): Promise<ToolOutcome | null> {
  if (expression === '') return fail('Missing required parameter: expression')
  const request = { title, detail: expression.slice(0, 2000), payload: { command, cwd: ctx.workspace } }
  return (await ctx.approve({ kind: 'command', force: true, ...request })) ? null : denied(ctx)
}

function resultText(value: unknown): string {
  const text = typeof value === 'string' ? value : (JSON.stringify(value, null, 1) ?? 'undefined')
  return `Result: ${text.slice(0, RESULT_CHARS)}`
}
