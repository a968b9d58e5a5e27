import { isRecord } from '../../../../shared/base/isRecord.ts'
import { escapePattern } from '../../../services/files/patterns/expressions.ts'

export interface Route {
  method: string
  path: string
  file: string
  line: number
}

const METHODS = new Set('get put post delete options head patch trace'.split(' '))

/** The routes of an OpenAPI or Swagger document. Throws when it is none. */
export async function routesInDocument(text: string, file: string): Promise<Route[]> {
  const document: unknown = file.endsWith('.json') ? JSON.parse(text) : await parseYaml(text)
  const paths = isRecord(document) ? document.paths : undefined
  if (!isRecord(paths)) throw new Error('it has no "paths"')
  const lineAt = lineCounter(text)
  let place = 0
  return Object.entries(paths).flatMap(([path, item]) => {
    place = placeOfKey(text, path, place)
    const methods = isRecord(item) ? Object.keys(item).filter((key) => METHODS.has(key)) : []
    return methods.map((method) => {
      const line = lineAt(placeOfKey(text, method, place))
      return { method: method.toUpperCase(), path, file, line }
    })
  })
}

async function parseYaml(text: string): Promise<unknown> {
  const { parse } = await import('yaml')
  return parse(text, { logLevel: 'error' })
}

/** Where a key stands behind a place; the place itself when it is written in an unusual way. */
function placeOfKey(text: string, key: string, from: number): number {
  const pattern = new RegExp(`(?<=^|[\\s{,])["']?${escapePattern(key)}["']?\\s*:`, 'g')
  pattern.lastIndex = from
  return pattern.exec(text)?.index ?? from
}

/** A way in which a framework writes its routes: the groups "method" and "path". */
const DECLARATIONS: readonly { files: RegExp; pattern: RegExp }[] = [
  {
    // Express and Fastify. Other objects with these methods ask for addresses, and answer none.
    files: /\.(?:[cm]?[jt]s|[jt]sx)$/,
    pattern:
      /\b(?:app|server|fastify|\w*router)\.(?<method>get|post|put|patch|delete|options|head|all)\(\s*['"`](?<path>[/*][^'"`\n]*)['"`]\s*,/gi,
  },
  {
    files: /\.(?:[cm]?[jt]s|[jt]sx)$/,
    pattern:
      /\.route\(\s*\{\s*method:\s*\[?\s*['"](?<method>\w+)['"][^}]{0,60}?\burl:\s*['"`](?<path>\/[^'"`\n]*)['"`]/g,
  },
  {
    // FastAPI, and Flask since it has these too.
    files: /\.py$/,
    pattern: /^[ \t]*@\w+\.(?<method>get|post|put|patch|delete|options|head)\(\s*['"](?<path>[^'"\n]*)['"]/gm,
  },
  {
    files: /\.py$/,
    pattern:
      /^[ \t]*@\w+\.route\(\s*['"](?<path>[^'"\n]*)['"](?:[^)\n]{0,200}?methods\s*=\s*[[(](?<method>[^\])\n]*))?/gm,
  },
]

/** The routes that a source file declares, in the order of their lines. */
export function routesInSource(text: string, file: string): Route[] {
  const lineAt = lineCounter(text)
  return DECLARATIONS.filter(({ files }) => files.test(file))
    .flatMap(({ pattern }) => [...text.matchAll(pattern)])
    .sort((a, b) => a.index - b.index)
    .filter(
      ({ index }) => !/^\s*(?:\/\/|\*|#)/.test(text.slice(text.lastIndexOf('\n', index) + 1, index + 1)),
    )
    .flatMap(({ index, groups = {} }) => {
      const line = lineAt(index)
      const methods = (groups.method ?? 'GET').match(/\w+/g) ?? ['GET']
      return methods.map((method) => ({ method: method.toUpperCase(), path: groups.path ?? '', file, line }))
    })
}

/** Tells the line, from 1, of places that come one behind the other. */
function lineCounter(text: string): (place: number) => number {
  let [line, seen] = [1, 0]
  return (place) => {
    if (place < seen) [line, seen] = [1, 0]
    for (let at = text.indexOf('\n', seen); at !== -1 && at < place; at = text.indexOf('\n', at + 1)) {
      line += 1
      seen = at + 1
    }
    return line
  }
}
