/*
 * Times symbol and import extraction on long, mostly unclosed texts in many languages. Slow cases
 * are printed with both durations, not failed, so the result is read from the console.
 */
import { test } from 'vitest'
import { extractSymbols } from './symbols/extract.ts'
import { extractImports } from './symbols/imports.ts'
test('hostile', async () => {
  const n = 400_000
  const rep = (s: string) => s.repeat(Math.floor(n / s.length))
  const cases: [string, string][] = []
  for (const ext of 'js ts py go cpp java kt dart swift lua ex r scss yaml html sql hs rs cs php rb sh vue'.split(' '))
    for (const text of [rep('function f() {'), rep('function f() {\n'), rep('('), rep('{'), rep('class A {\n'), rep('a '), rep("import a "), rep('<script '), rep('}\n)\n'), rep('(')+rep('}'), rep('/*'), rep('"""'), rep("'"), rep('def f(a\n')])
      cases.push([`a.${ext}`, text])
  for (const [f, text] of cases) {
    const t = Date.now()
    let e = ''
    // A refused text gives no symbols and leaves its message in `e`, so the loop goes on to the
    // next case.
    const symbols = await extractSymbols(f, text).catch((x) => (e = String(x), []))
    const t2 = Date.now()
    extractImports(f, text)
    const t3 = Date.now()
    if (t3 - t > 700) console.log(f, text.slice(0, 16).replaceAll('\n', '|'), t2 - t, t3 - t2, symbols.length, e)
  }
}, 600_000)
