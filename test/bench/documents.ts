import { closeSync, ftruncateSync, mkdtempSync, openSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { loadConfigFromFile, runnerImport } from 'vite'
import { runProgram } from '../../main/services/shell/runProgram.ts'
import { ms, time } from '../support/timing.ts'
import { toolContext } from '../support/toolContext.ts'

type Tools = typeof import('../../main/agent/tools/dispatch.ts')

const MB = 1024 * 1024

/** Documents and data at the largest inputs that are accepted: how long the window stops meanwhile. */
export default async function documents() {
  const workspace = mkdtempSync(join(tmpdir(), 'bench-documents-'))
  try {
    const { executeTool } = await builtTools()
    const { ctx } = toolContext(workspace)
    const file = (name: string, line: string, size: number) =>
      writeFileSync(join(workspace, name), line.repeat(Math.floor(size / Buffer.byteLength(line))))
    file('table.csv', 'سطر,"a, b",12.5\n', 8 * MB)
    file('text.md', '# عنوان\nSome words of a text.\n', 4 * MB)
    file('bytes.b64', 'YWJj', 16 * MB)
    file('a.txt', 'line\n', 5 * 2800)
    file('b.txt', 'other\n', 6 * 2800)
    writeFileSync(
      join(workspace, 'data.json'),
      JSON.stringify(Array(170_000).fill({ name: 'قيمة', value: 1.5 })),
    )
    const large = openSync(join(workspace, 'large.bin'), 'w')
    ftruncateSync(large, 500 * MB)
    closeSync(large)

    const call = async (name: string, args: object) => {
      const { ok, output } = await executeTool(name, JSON.stringify(args), ctx)
      if (!ok) throw new Error(output.slice(0, 300))
    }
    const slides = Array(40).fill({ title: 'الخطة', bullets: Array(12).fill('Some words of a bullet') })
    const text = '# Part\n\nSome **words** of a text.\n\n- one\n- two\n\n'
    const calls: [string, object][] = [
      ['csv_read', { path: 'table.csv', header: true }],
      ['text_stats', { path: 'table.csv' }],
      ['markdown_outline', { path: 'text.md' }],
      ['json_format', { path: 'data.json', sort: true }],
      ['diff_files', { a: 'a.txt', b: 'b.txt' }],
      ['encode_base64', { path: 'bytes.b64', dest: 'twice.b64' }],
      ['decode_base64', { path: 'bytes.b64', dest: 'bytes.bin' }],
      ['regex_test', { pattern: '(a+)+$', input: 'a'.repeat(20) }],
      ['hash_file', { path: 'large.bin' }],
      ['docx_make', { path: 'a.docx', content: text.repeat(4000) }],
      ['xlsx_make', { path: 'a.xlsx', csv: 'name,12.5,more\n'.repeat(50_000) }],
      ['pptx_make', { path: 'a.pptx', slides }],
      ['pdf_make', { path: 'a.pdf', content: text.repeat(400) }],
      ['pdf_read', { path: 'a.pdf' }],
    ]
    const rows = []
    for (const [name, args] of calls) {
      // What is loaded with the first call is part of the program when that is built.
      await call(name, args)
      const stops = monitorEventLoopDelay({ resolution: 1 })
      stops.enable()
      const took = await time(() => call(name, args))
      stops.disable()
      rows.push({
        what: `longest stop during ${name}, ${ms(took)}`,
        figure: ms(stops.max / 1e6),
        against: 'at most 50 ms',
      })
    }
    const hashing = await time(() => call('hash_file', { path: 'large.bin' }))
    const theirs = await time(() =>
      runProgram('sha256sum', ['large.bin'], { cwd: workspace, timeoutMs: 60_000 }),
    )
    const short = await time(() => call('pptx_make', { path: 'b.pptx', slides: slides.slice(0, 4) }))
    const long = await time(() => call('pptx_make', { path: 'b.pptx', slides }))
    return [
      ...rows,
      {
        what: 'hash of 500 MB',
        figure: ms(hashing),
        against: `sha256sum: ${ms(theirs)} (at most 1.5 times)`,
      },
      { what: 'deck of 40 slides', figure: ms(long), against: `of 4: ${ms(short)} (at most 3 times)` },
    ]
  } finally {
    rmSync(workspace, { recursive: true })
  }
}

/** As in the built program, where the work is done in the thread of `dist/documents`. */
async function builtTools(): Promise<Tools> {
  const before = process.env.NODE_ENV
  process.env.NODE_ENV = 'production'
  try {
    const loaded = await loadConfigFromFile({ command: 'serve', mode: 'main' }, 'vite.main.config.ts')
    return (await runnerImport<Tools>(resolve('main/agent/tools/dispatch.ts'), loaded?.config)).module
  } finally {
    process.env.NODE_ENV = before
  }
}
