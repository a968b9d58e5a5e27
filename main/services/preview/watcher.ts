import { existsSync } from 'node:fs'
import { relative } from 'node:path'
import type { FSWatcher } from 'chokidar'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { logLine } from '../log/log.ts'
import { slots, tell } from './slots.ts'

/** One save touches several files, and a build many. */
const QUIET_MS = 400
/** A build may take its folder away and make it anew. */
const RETURN_MS = 500

let current: { root: string; stop(): void } | null = null

/** Watches what is being shown. Called whenever one of the servers has started or ended. */
export function syncWatcher(): void {
  const { site, dev } = slots
  const root = site?.watched ?? (dev?.child ? dev.workspace : undefined)
  if (root === current?.root) return
  current?.stop()
  current = root === undefined ? null : { root, stop: watchFolder(root) }
}

/** Tells of the last change as soon as the folder is quiet. */
function watchFolder(root: string): () => void {
  let watcher: FSWatcher | undefined
  let isOver = false
  let telling: NodeJS.Timeout | undefined
  let returning: NodeJS.Timeout | undefined

  function noteChange(path: string): void {
    clearTimeout(telling)
    telling = setTimeout(() => tell({ kind: 'watch', path, ws: root }), QUIET_MS).unref()
  }
  function stop(): void {
    isOver = true
    clearTimeout(telling)
    clearTimeout(returning)
    void watcher?.close()
  }
  async function begin(): Promise<void> {
    const { watch } = await import('chokidar')
    if (isOver) return
    watcher = watch(root, {
      ignoreInitial: true,
      // A link may lead to the whole disk.
      followSymlinks: false,
      ignorePermissionErrors: true,
      ignored: (path) => isIgnored(relative(root, path)),
    })
    watcher.on('all', (change, path) => {
      noteChange(relative(root, path))
      if (change === 'unlinkDir' && path === root) awaitReturn()
    })
    watcher.on('error', fail)
  }
  function awaitReturn(): void {
    void watcher?.close()
    returning = setTimeout(() => {
      if (!existsSync(root)) return awaitReturn()
      noteChange('')
      begin().catch(fail)
    }, RETURN_MS).unref()
  }
  function fail(error: unknown): void {
    logLine('warn', 'preview', `${root} is shown without auto-refresh: ${messageOf(error)}`)
    stop()
  }

  begin().catch(fail)
  return stop
}

/** What no page shows: packages, git's own files, and what editors and the system leave behind. */
export const isIgnored = (path: string): boolean =>
  /(^|[/\\])(node_modules|\.git)([/\\]|$)|(^|[/\\])\.DS_Store$|~$/.test(path)
