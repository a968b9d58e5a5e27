/*
 * Carries out one named action on the preview: look for servers, report, serve a folder, or start
 * and stop a project's server. The name is looked up in a table of executors that share one
 * signature. Starting is left to startDevPreview and the automatic choice to openAuto, while
 * folders are served here through outsideWorkspace and serve. The running servers are held by the
 * services, so actions see each other's effects through devStatus and staticStatus.
 */
import type { DevRuntime } from '../../../../shared/workspace/preview.ts'
import { scanPorts } from '../../../services/preview/dev/ports.ts'
import { devStatus, devStop } from '../../../services/preview/dev/server.ts'
import { staticStatus } from '../../../services/preview/static/server.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolExecutor } from '../../toolkit/context.ts'
import { resolveInWorkspace } from '../../toolkit/paths.ts'
import { startDevPreview } from './devStart.ts'
import { openAuto } from './open.ts'
import { outsideWorkspace, serve } from './serve.ts'

/** Controls what the preview shows. */
export const preview: ToolExecutor = async (args, ctx) => {
  // Case and surrounding blanks don't matter: " Static " finds "static".
  const act = ACTIONS.get(asString(args.action).trim().toLowerCase())
  return act
    ? act(args, ctx)
    : fail(
        'action must be one of: scan, static, dev_start, python_start, go_start, dev_stop, status (or call preview_open with no args to auto-preview the built page)',
      )
}

/**
 * A Map has no inherited keys, so a name such as "constructor" finds nothing and gets the list of
 * actions. It is read only when the tool is called, which lets it stand below its user.
 */
const ACTIONS = new Map<string, ToolExecutor>([
  ['scan', scan],
  ['status', async () => ok(statusText())],
  ['static', showFolder],
  ['dev_start', ({ runtime }, ctx) => startDevPreview(runtimeOf(runtime), ctx)],
  ['python_start', (_, ctx) => startDevPreview('python', ctx)],
  ['go_start', (_, ctx) => startDevPreview('go', ctx)],
  ['dev_stop', stopServer],
  ['auto', (_, ctx) => openAuto(ctx)],
])

async function scan() {
  const ports = await scanPorts()
  return ok(
    ports.length > 0
      ? `Local servers detected on ports: ${ports.join(', ')}. Open the Preview panel and pick a port, or report these URLs to the user.`
      : 'No running dev servers detected on common ports (3000, 5173, 8080, …).',
  )
}

function statusText(): string {
  const dev = devStatus()
  const site = staticStatus()
  // A server can be running before its address is known; then its state stands alone, without an
  // arrow.
  return [
    `dev: ${dev.running ? `${dev.state}${dev.url ? ` → ${dev.url}` : ''}` : 'not running'}`,
    `static: ${site.url ?? 'not running'}`,
  ].join('\n')
}

async function stopServer() {
  await devStop()
  return ok('Dev server stopped.')
}

const RUNTIMES: readonly DevRuntime[] = ['npm', 'python', 'custom', 'go']

/**
 * An unknown or missing runtime falls back to npm instead of failing: "Python " gives python,
 * "ruby" gives npm.
 */
function runtimeOf(value: unknown): DevRuntime {
  const name = asString(value).trim().toLowerCase()
  return RUNTIMES.find((runtime) => runtime === name) ?? 'npm'
}

async function showFolder({ dir }: ToolArgs, ctx: ToolContext) {
  const folder = resolveInWorkspace(asString(dir).trim(), ctx) || ctx.workspace
  // The path was only resolved so far. This also follows links, so it has to come before anything
  // is served.
  const refusal = await outsideWorkspace(folder, ctx)
  if (refusal) return fail(refusal)
  const served = await serve(folder, ctx.workspace)
  if (served.ok) {
    const { url, root, status } = served
    // Without "as const" the kind would widen to string and no longer fit the event's type.
    const previewHint = { kind: 'static' as const, dir: root }
    ctx.emit({ type: 'preview_open', ws: ctx.workspace, url, previewHint })
    return ok(
      `Serving ${root} at ${url} — verified HTTP ${status}; the Live Preview panel is now showing it.`,
    )
  }
  if (!served.url) return fail(`Static preview failed: ${served.error}`)
  // The server ran but its page didn't answer, so the panel opens without an address.
  ctx.emit({ type: 'preview_open', ws: ctx.workspace })
  return fail(
    `A static server bound at ${served.url} but the page did not answer HTTP 200 (${served.error}). No preview was claimed ready.`,
  )
}
