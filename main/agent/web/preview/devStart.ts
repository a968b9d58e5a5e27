/*
 * Starts a project's development server and opens the preview on it. The plan comes first because
 * its label is what the approval shows; the server starts only after a yes. The code then waits
 * for the server to announce an address and asks that address for an HTTP answer before it reports
 * success.
 */
import type { PreviewHint } from '../../../../shared/run/events.ts'
import type { DevRuntime } from '../../../../shared/workspace/preview.ts'
import { devPlan } from '../../../services/preview/dev/plan.ts'
import { devStart, devStatus, devStop, waitForDevUrl } from '../../../services/preview/dev/server.ts'
import { verifyPreviewUrl } from '../../../services/preview/verify.ts'
import { denied, fail, ok, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { taintWarning } from '../../toolkit/taintWarning.ts'

const PATIENCE_MS = 8000

/** Asks before the project's own code runs. */
export function mayStart(label: string, ctx: ToolContext): Promise<boolean> {
  const { workspace } = ctx
  // With a warning, the text stands above the label and `force` is set; with null, the label
  // stands alone and `force` is false.
  const taint = taintWarning(label, ctx)
  return ctx.approve({
    kind: 'command',
    title: 'Start dev server',
    detail: `${taint ? `${taint}\n\n` : ''}${label} in ${workspace} (Live Preview)`,
    payload: { command: label, cwd: workspace },
    force: taint !== null,
  })
}

/** Starts the project's own server, and shows it once it answers. */
export async function startDevPreview(runtime: DevRuntime, ctx: ToolContext): Promise<ToolOutcome> {
  const { workspace, signal } = ctx
  const refused = (error: string): ToolOutcome => fail(`Preview ${runtime} start failed: ${error}`)
  const plan = await devPlan(workspace, runtime)
  // A plan that is a string is the reason why there is none.
  if (typeof plan === 'string') return refused(plan)
  const { label } = plan
  if (!(await mayStart(label, ctx))) return denied(ctx)
  const started = await devStart(workspace, runtime)
  if (!started.ok) return refused(started.error)

  const hint: PreviewHint = { kind: 'dev', runtime }
  // The panel is opened here too, but with the hint alone and no `url`, so the event does not
  // present an address as ready.
  function notReady(output: string): ToolOutcome {
    ctx.emit({ type: 'preview_open', ws: workspace, previewHint: hint })
    return fail(output)
  }
  const found = await waitForDevUrl(PATIENCE_MS, signal)
  // Comes before the look at `found`, so an abort stops the server whatever the wait brought. The
  // failures below leave it as it is.
  if (signal.aborted) {
    await devStop()
    return fail('Aborted')
  }
  if (!found.ok) {
    const last = devStatus().lines.at(-1)
    return notReady(
      `Dev server (${label}) started but announced no real URL: ${found.error}. No preview was opened — nothing was claimed ready.${last ? `\nLast log line: ${last}` : ''}`,
    )
  }
  const { url } = found
  // An announced address is only a line in a log, so success waits for a real answer.
  const answer = await verifyPreviewUrl(url, 1500, false)
  if (!answer.ok)
    return notReady(
      `Dev server (${label}) announced ${url} but it did not answer HTTP (${answer.error}). No preview was claimed ready.`,
    )
  ctx.emit({ type: 'preview_open', ws: workspace, url, previewHint: { ...hint, label } })
  return ok(
    `Dev server (${label}) is up at ${url} — verified with a real HTTP ${answer.status} response; the Live Preview panel is now showing it.`,
  )
}
