/*
 * Finds out which HTTP routes a project has and lists them as text. It tries the API description
 * files in the workspace root in a fixed order, and the first one that can be read settles the
 * answer. Only when none can does it search the source files below the workspace. Failures on the
 * way are gathered as notes, which stand before the routes in either answer.
 */
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { readFolderFile } from '../../../services/files/folderFile.ts'
import { ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { errLine } from '../../toolkit/failures.ts'
import { filesBelow } from '../files/search/filesBelow.ts'
import { type Route, routesInDocument, routesInSource } from './routes.ts'

const SCHEMA_DOCS_MAX_ROUTES = 400
const SCHEMA_DOCS_MAX_FILES = 400
const MAX_SOURCE_BYTES = 2 * 1024 * 1024

/** YAML takes a thousand times longer to read than JSON, and nothing else happens meanwhile. */
const DOCUMENTS = [
  { name: 'openapi.json', maxBytes: 16 * 1024 * 1024 },
  { name: 'openapi.yaml', maxBytes: 1024 * 1024 },
  { name: 'openapi.yml', maxBytes: 1024 * 1024 },
  { name: 'swagger.json', maxBytes: 16 * 1024 * 1024 },
]

/** The addresses that a project answers: from its own description of them, else from its source. */
export async function schemaDocs(_: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const notes: string[] = []
  for (const { name, maxBytes } of DOCUMENTS) {
    const file = readFolderFile(ctx.workspace, name, maxBytes)
    if (!file) continue
    try {
      // Thrown only to land in the catch below: an oversized document becomes a note, and the next
      // name is tried.
      if (file.size > maxBytes) throw new Error(`larger than ${maxBytes} bytes`)
      const routes = await routesInDocument(file.bytes.toString('utf8'), name)
      // A document that was read ends the search even when it has no routes; the source isn't
      // scanned then.
      return ok([...notes, ...listed(routes, `From ${name}`)].join('\n'))
    } catch (error) {
      notes.push(`${name} could not be read: ${errLine(error)}`)
    }
  }

  const { files, isComplete } = await filesBelow(ctx.workspace, isSource, ctx)
  const scanned = files.slice(0, SCHEMA_DOCS_MAX_FILES)
  const routes: Route[] = []
  for (const file of scanned) {
    // The test is for more than the maximum, so that at least one route too many is collected:
    // with 401 routes `listed` prints 400 and can say that there are more, with exactly 400 it
    // says nothing.
    if (routes.length > SCHEMA_DOCS_MAX_ROUTES || ctx.signal.aborted) break
    routes.push(...routesInSource(await sourceOf(join(ctx.workspace, file)), file))
  }
  const isPart = !isComplete || scanned.length < files.length
  return ok(
    [
      ...notes,
      ...listed(routes, `From the source of ${scanned.length} file(s)`),
      ...(isPart ? [`… [only ${scanned.length} source files were looked at]`] : []),
    ].join('\n'),
  )
}

/** Tests call addresses that nobody answers. */
const isSource = (path: string): boolean =>
  /\.(?:[cm]?[jt]s|[jt]sx|py)$/.test(path) && !/\.(?:test|spec|d)\.|(?:^|\/)(?:test_|__tests__\/)/.test(path)

async function sourceOf(path: string): Promise<string> {
  try {
    // The size is asked first, so that a huge file is never loaded. Too large and unreadable files
    // both count as empty text, and the scan goes on.
    return (await stat(path)).size > MAX_SOURCE_BYTES ? '' : await readFile(path, 'utf8')
  } catch {
    return ''
  }
}

function listed(routes: readonly Route[], source: string): string[] {
  if (routes.length === 0) return [`${source}: no routes found.`]
  const more = routes.length - SCHEMA_DOCS_MAX_ROUTES
  return [
    `${source}: ${Math.min(routes.length, SCHEMA_DOCS_MAX_ROUTES)} route(s)`,
    ...routes
      .slice(0, SCHEMA_DOCS_MAX_ROUTES)
      .map(({ method, path, file, line }) => `${method} ${path} ${file}:${line}`),
    ...(more > 0 ? ['… [there are more routes than these]'] : []),
  ]
}
