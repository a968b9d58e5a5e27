import { PNG } from 'pngjs'
import { expect, test } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'

test.each([
  ['prisma/schema.prisma', {}, 'npx --no-install prisma migrate deploy'],
  ['knexfile.ts', { extra: '--env=prod' }, 'npx --no-install knex migrate:latest --env=prod'],
  ['manage.py', { tool: 'django' }, 'python3 manage.py migrate'],
])('a project with %s is migrated by its own tool', async (marker, args, command) => {
  const { call, asked, at } = toolWorkspace({ [`api/${marker}`]: '' })
  standIns({ npx: 'echo done', python3: 'echo done' })
  const { ok, output } = await call('db_migrate', { dir: 'api', ...args })
  expect([ok, output]).toEqual([true, `OK: ${command}\ndone\n`])
  expect(asked).toMatchObject([{ kind: 'command', payload: { command, cwd: at('api') } }])
})

test('what cannot be migrated is told before anybody is asked', async () => {
  const { call, asked } = toolWorkspace({ 'knexfile.js': '' })
  const says = async (args: object) => (await call('db_migrate', args)).output
  expect(await says({ extra: '; rm -rf /' })).toContain('other characters')
  expect(await says({ tool: 'prisma' })).toContain('npm install --save-dev prisma')
  expect(await says({ dir: '..' })).toContain('outside the workspace')
  expect(asked).toEqual([])
  standIns({ npx: `echo 'npm error npx canceled due to missing packages' >&2; exit 1` })
  expect(await says({})).toMatch(/^db_migrate: knex is not installed — run "npm install knex"/)
})

test.each([
  ['playwright.config.ts', '  1 failed\\n    a.spec.ts:3:1\\n  12 passed (3s)\\n', '12 passed, 1 failed'],
  [
    'cypress.json',
    '│ Passing:      2  │\\n│ Failing:  0 │\\n│ Passing: 3 │\\n│ Failing: 1 │\\n',
    '5 passed, 1 failed',
  ],
])('the tests of a project with %s are counted', async (config, printed, counted) => {
  const { call } = toolWorkspace({ [config]: '' })
  const calls = standIns({ npx: `printf '${printed}'; exit 1` })
  const { ok, output } = await call('e2e_run', { spec: 'e2e/*.ts' })
  expect([ok, output.split(':')[0]]).toEqual([false, `FAILED (exit code 1), ${counted}`])
  expect(calls('npx')[0]?.args).toContain('e2e/*.ts')
})

test('end-to-end tests that say nothing are no success', async () => {
  const { call } = toolWorkspace({ 'playwright.config.js': '' })
  standIns({ npx: 'echo hello' })
  expect(await call('e2e_run', {})).toEqual({
    ok: false,
    output: 'e2e_run: playwright ended well, but its output cannot be read:\nhello\n',
  })
  expect((await call('e2e_run', { spec: '$(ls)' })).output).toContain('other characters')
})

test('lighthouse gives its scores, and an address is never an option', async () => {
  const report = {
    categories: { performance: { title: 'Performance', score: 0.934 }, seo: { title: 'SEO', score: null } },
    audits: {
      'first-contentful-paint': { displayValue: '0.6 s' },
      'cumulative-layout-shift': { displayValue: '0' },
    },
  }
  const calls = standIns({ npx: `echo '${JSON.stringify(report)}'` })
  const { call, asked } = toolWorkspace()
  const url = `http://localhost:3000/?a='$(ls)`
  const { output } = await call('lighthouse', { url, categories: 'performance, SEO' })
  expect(output.split('\n').slice(1)).toEqual([
    'Performance: 93/100',
    'SEO: no score',
    'FCP: 0.6 s',
    'CLS: 0',
  ])
  expect(calls('npx')[0]?.args).toEqual(
    expect.arrayContaining([new URL(url).href, '--output=json', '--only-categories=performance,seo']),
  )
  expect(asked).toHaveLength(1)
  for (const args of [{ url: 'file:///etc/passwd' }, { url: '--help' }, { url, categories: 'pwa' }])
    expect((await call('lighthouse', args)).ok).toBe(false)
  expect(asked).toHaveLength(1)
})

const PAGE = `<!doctype html>
<html><head><title> </title><meta name="viewport" content="width=device-width, user-scalable=no"></head>
<body><h1>Shop</h1><h3>Bread</h3>
<img src="a.png"><img src="line.png" alt="">
<label for="mail">Mail</label><input id="mail"><label>Name <input></label><input type="submit"><select></select>
<button><svg></svg></button><button aria-label="Close">x</button>
<a href="/"></a><a href="/b"><img src="b.png" alt="Bread"></a>
<div hidden><img src="c.png"></div></body></html>`

test('without a program the markup alone is checked, and the answer says so', async () => {
  const { call, asked } = toolWorkspace({ 'a.html': PAGE, 'part.html': '<p>Hello</p>' })
  const { output } = await call('a11y_audit', { target: 'a.html' })
  expect(output).toMatch(/^Heuristic \(neither axe nor pa11y is installed/)
  expect(output.match(/^- line \d+: .*(?= — )/gm)).toEqual([
    '- line 2: the page names no language (lang)',
    '- line 2: the page has no title',
    '- line 2: the viewport keeps people from zooming',
    '- line 3: a heading that leaves out a level',
    '- line 4: a picture without alternative text (alt)',
    '- line 5: a field without a label',
    '- line 6: a button without a name',
    '- line 7: a link without a name',
  ])
  expect((await call('a11y_audit', { target: 'part.html', engine: 'heuristic' })).output).toContain(
    '0 problem(s)',
  )
  expect((await call('a11y_audit', { target: 'none.html' })).output).toContain('does not exist')
  expect((await call('a11y_audit', { target: 'https://example.com' })).output).toContain('@axe-core/cli')
  expect((await call('a11y_audit', { target: 'a.html', engine: 'pa11y' })).output).toContain('not installed')
  expect(asked).toEqual([])
})

test.each([
  [
    'axe',
    [{ violations: [{ id: 'lang', impact: 'serious', help: 'Say it', nodes: [{ target: ['html'] }] }] }],
  ],
  ['pa11y', [{ type: 'error', message: 'Say it', selector: 'html' }]],
])('%s is asked for the page, and its report is told', async (program, report) => {
  const script = `[ "$1" = --version ] && echo 1 && exit; echo '${JSON.stringify(report)}'; exit 2`
  const calls = standIns({ [program]: script })
  const { call, asked } = toolWorkspace()
  const { output } = await call('a11y_audit', { target: 'http://localhost:1/a?b;c' })
  expect(output).toMatch(/1 problem\(s\)\n- \[(?:serious|error)\] .*Say it.*html/)
  expect(calls(program)[1]?.args).toContain('http://localhost:1/a?b;c')
  expect(asked[0]?.payload.command).toContain(`'http://localhost:1/a?b;c'`)
})

const picture = PNG.sync.write(new PNG({ width: 4, height: 2 }))
const SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>'

test('a picture is edited by names that mean nothing to the program', async () => {
  const calls = standIns({
    magick: '[ "$1" = -version ] && echo Version: ImageMagick 7; cp in out 2>/dev/null',
  })
  const { call, asked, at } = toolWorkspace({ 'a[1].jpg': picture, 'b.png': SVG })
  const edit = (args: object) => call('image_edit', { action: 'resize', input: 'a[1].jpg', ...args })
  expect((await edit({ output: '%d.png', width: 9 })).output).toBe(
    `${at('%d.png')}: png, 4x2 pixels, ${picture.length} bytes`,
  )
  // The format is the one that the bytes have.
  expect(calls('magick')[1]?.args).toEqual(['png:in[0]', '-auto-orient', '-resize', '9x', 'png:out'])
  expect(asked).toMatchObject([{ kind: 'write', payload: { path: at('%d.png') } }])

  expect((await edit({ output: '%d.png', width: 9 })).output).toContain('already exists')
  for (const args of [
    { output: 'c.png' },
    { output: 'c.svg', width: 1 },
    { output: 'c.png', width: 1, input: 'b.png' },
  ])
    expect((await edit(args)).ok).toBe(false)
  expect(asked).toHaveLength(1)
})

test('without ImageMagick nothing is edited', async () => {
  standIns({ convert: 'echo "Converts FAT to NTFS"' })
  const { call, asked } = toolWorkspace({ 'a.png': picture })
  const { output } = await call('image_edit', { action: 'convert', input: 'a.png', output: 'a.gif' })
  expect(output).toMatch(/^image_edit: ImageMagick is not installed — .* Nothing was run\.$/)
  expect(asked).toEqual([])
})
