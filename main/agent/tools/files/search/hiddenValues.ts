import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Hit } from '../../../../services/files/search/matchFiles.ts'
import type { ToolContext } from '../../../toolkit/context.ts'
import { foreignSecret, maskSecretValues } from '../../../toolkit/secrets.ts'

/** The hits as they may be shown: without the values of credentials outside the workspace. */
export async function hideValues(root: string, hits: readonly Hit[], ctx: ToolContext): Promise<Hit[]> {
  if (ctx.fullAccess) return [...hits]
  const masked = new Map<string, string[] | null>()
  for (const { file } of hits) {
    if (!masked.has(file)) masked.set(file, await maskedLines(join(root, file), ctx))
  }
  return hits.map((hit) => {
    const lines = masked.get(hit.file)
    return lines ? { ...hit, text: (lines[hit.line - 1] ?? '').trim() } : hit
  })
}

/** Null when the file may be shown as it is. */
async function maskedLines(path: string, ctx: ToolContext): Promise<string[] | null> {
  if ((await foreignSecret(path, ctx)) === null) return null
  const text = await readFile(path, 'utf8').catch(() => '')
  return maskSecretValues(text).split('\n')
}
