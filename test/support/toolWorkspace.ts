/*
 * Sets up a folder on disk and a tool context over it, so that a test can run tools by name and
 * read back what they left.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { ToolContext } from '../../main/agent/toolkit/context.ts'
import { executeTool } from '../../main/agent/tools/dispatch.ts'
import { tempFolder } from './tempFolder.ts'
import { toolContext } from './toolContext.ts'

/** A workspace with these files, and the tools at work in it. Beside it there is room for others. */
export function toolWorkspace(
  files: Record<string, string | Buffer> = {},
  given: Partial<ToolContext> & { allow?: boolean } = {},
) {
  const workspace = join(tempFolder(), 'ws')
  mkdirSync(workspace)
  // The path replaces the fixed session id of `toolContext`, unless `given` brings another.
  const { ctx, asked, events } = toolContext(workspace, { sessionId: workspace, ...given })
  const at = (path: string) => join(workspace, path)
  function put(path: string, content: string | Buffer) {
    // For 'a/b.txt' the folder 'a' must exist before the write.
    mkdirSync(dirname(at(path)), { recursive: true })
    writeFileSync(at(path), content)
  }
  for (const [path, content] of Object.entries(files)) put(path, content)
  return {
    ctx,
    asked,
    events,
    at,
    put,
    text: (path: string) => readFileSync(at(path), 'utf8'),
    // Arguments travel as JSON text, so members that are undefined never reach the tool.
    call: (name: string, args: object) => executeTool(name, JSON.stringify(args), ctx),
  }
}
