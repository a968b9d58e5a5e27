import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ToolContext } from '../../main/agent/toolkit/context.ts'
import { executeTool } from '../../main/agent/tools/dispatch.ts'
import { median } from '../support/timing.ts'

const LINES = 6000
const ROUNDS = 41

const lineOf = (n: number, value: number) => `  <item id="${n}" name="entry ${n}" value="${value}" />`
const textOf = (value: number) => Array.from({ length: LINES }, (_, n) => lineOf(n, value)).join('\n')

/** One line of a large file is changed, beside writing the same file whole. */
export default async function edit() {
  const workspace = mkdtempSync(join(tmpdir(), 'bench-edit-'))
  const ctx: ToolContext = {
    workspace,
    sessionId: 'bench-edit',
    signal: new AbortController().signal,
    mcpServers: [],
    emit() {},
    approve: async () => true,
    fullAccess: false,
    callMcpTool: async () => ({ ok: false, output: '' }),
  }
  const path = 'large.xml'
  const call = async (tool: string, args: object) => {
    const start = performance.now()
    const { ok, output } = await executeTool(tool, JSON.stringify({ path, ...args }), ctx)
    if (!ok) throw new Error(output)
    return performance.now() - start
  }
  try {
    const times = { write: [] as number[], exact: [] as number[], blanks: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.write.push(await call('write_file', { content: textOf(round) }))
      const change = (n: number, sent: (line: string) => string) =>
        call('edit_file', { old_string: sent(lineOf(n, round)), new_string: lineOf(n, -1) })
      times.exact.push(await change(LINES - 2, (line) => line))
      times.blanks.push(await change(LINES - 4, (line) => line.replace(' name', '  name')))
    }
    return (['exact', 'blanks'] as const).map((kind) => {
      const more = median(times[kind].map((time, round) => time - (times.write[round] ?? 0)))
      return {
        what: `edit_file, one line of ${LINES}${kind === 'blanks' ? ', with other blanks' : ''}`,
        figure: `${median(times[kind]).toFixed(1)} ms`,
        against: `write_file: ${median(times.write).toFixed(1)} ms: ${more.toFixed(1)} ms more (at most 5)`,
      }
    })
  } finally {
    rmSync(workspace, { recursive: true })
  }
}
