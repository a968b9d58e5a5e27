/*
 * Starts, stops and reports on the servers behind the live preview. Required paths go through
 * strArg, which throws on a blank or missing one, so no server is started without them. Both stop
 * handlers answer with a plain ok once their service call has returned.
 */
import type { PREVIEW } from '../../../shared/bridge/preview.ts'
import type { DevRuntime } from '../../../shared/workspace/preview.ts'
import { workspaceRoot } from '../../services/files/roots.ts'
import { scanPorts } from '../../services/preview/dev/ports.ts'
import { devStart, devStop } from '../../services/preview/dev/server.ts'
import { staticStart, staticStop } from '../../services/preview/static/server.ts'
import { previewStatus } from '../../services/preview/status.ts'
import { detectTargets } from '../../services/preview/targets.ts'
import type { Forwards } from '../forwards.ts'
import { strArg, textOf } from '../hub.ts'

/**
 * 'npm' is not listed because it is what an unknown runtime falls back to: 'go' stays 'go', while
 * 'ruby' or nothing becomes 'npm'.
 */
const RUNTIMES: readonly DevRuntime[] = ['python', 'go', 'custom']

/** The servers of the live preview. */
export const preview: Forwards<typeof PREVIEW> = {
  previewScan: scanPorts,
  previewStaticStart: (path) => staticStart(strArg(path, 'path'), { workspace: workspaceRoot() }),
  previewStaticStop() {
    staticStop()
    return { ok: true }
  },
  previewDevStart: (workspace, runtime) =>
    devStart(strArg(workspace, 'workspace'), RUNTIMES.find((one) => one === textOf(runtime)) ?? 'npm'),
  async previewDevStop() {
    // Awaited, so that ok is sent only after the stop has finished, and a failure to stop reaches
    // the caller.
    await devStop()
    return { ok: true }
  },
  previewStatus,
  previewTargets: (workspace) => detectTargets(strArg(workspace, 'workspace')),
}
