import { readFile, stat } from 'node:fs/promises'
import { formatBytes } from '../../../shared/base/formatBytes.ts'
import { asString } from '../toolkit/args.ts'
import { denied, fail, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'
import { resolveInWorkspace } from '../toolkit/paths.ts'
import { approveReadPath } from '../toolkit/secrets.ts'

export interface InputRules {
  tool: string
  /** In bytes. */
  cap: number
  tooLarge(size: string, cap: string): string
  /** For tools that name the file in a way of their own. */
  notFound?(path: string): string
  /** For tools that read text: what they say of a file that is none. */
  binary?(path: string): string
}

export type Refused = { refused: ToolOutcome }

/**
 * The file that a tool is to read, from wherever the user may read, once nothing speaks against it. No byte of it has
 * been read yet: a pipe would keep its reader waiting, and a file may be larger than the memory.
 */
export async function findInputFile(
  raw: unknown,
  ctx: ToolContext,
  rules: InputRules,
): Promise<Refused | { refused?: never; path: string; size: number }> {
  const path = resolveInWorkspace(asString(raw).trim(), ctx)
  if (path === '') return { refused: fail('Missing required parameter: path') }
  const found = await stat(path).catch(() => null)
  if (!found?.isFile())
    return {
      refused: fail(rules.notFound?.(path) ?? `${found ? 'not a file' : 'file not found'}: ${path}`),
    }
  if (found.size > rules.cap)
    return { refused: fail(rules.tooLarge(formatBytes(found.size), formatBytes(rules.cap))) }
  if (!(await approveReadPath(path, ctx, rules.tool))) return { refused: denied(ctx) }
  return { path, size: found.size }
}

/** The same, read whole. */
export async function readInputFile(
  raw: unknown,
  ctx: ToolContext,
  rules: InputRules,
): Promise<Refused | { refused?: never; path: string; bytes: Buffer }> {
  const found = await findInputFile(raw, ctx, rules)
  if (found.refused) return found
  const { path } = found
  const bytes = await readFile(path)
  if (rules.binary && bytes.includes(0)) return { refused: fail(rules.binary(path)) }
  return { path, bytes }
}
