/*
 * Checks the schema_docs, icon_font_search and env_manager tools through their tool names, each in
 * a workspace built from a map of paths to texts. Most assertions compare whole output lines, so a
 * change of wording or order shows up here. The env_manager test also sets up version managers of
 * its own, and its calls build on one another.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'

test('schema_docs reads the description of the addresses, and names one that is broken', async () => {
  // The keys stand on known lines: get on 4, post on 5 and delete on 7, the numbers expected
  // below. The quoted path shows that quotes don't hide a key.
  const yaml =
    "openapi: 3.0.0\npaths:\n  /users:\n    get: {}\n    post: {}\n  '/users/{id}':\n    delete: {}\n"
  // The broken JSON must be reported without keeping the YAML from being read.
  const { call } = toolWorkspace({ 'openapi.json': '{ broken', 'openapi.yaml': yaml })
  const [broken, ...lines] = (await call('schema_docs', {})).output.split('\n')
  expect(broken).toMatch(/^openapi\.json could not be read: /)
  expect(lines).toEqual([
    'From openapi.yaml: 3 route(s)',
    'GET /users openapi.yaml:4',
    'POST /users openapi.yaml:5',
    'DELETE /users/{id} openapi.yaml:7',
  ])
})

test('schema_docs finds the routes of each framework, and no calls of others', async () => {
  // Four entries must not turn up: the commented-out route, the axios request, app.get('env') with
  // no path, and the route in a test file.
  const { call } = toolWorkspace({
    'a.js': `app.get('/a', show)\n// app.get('/old', show)\naxios.get('/b', {})\nusersRouter.post(\n  '/c', add)`,
    'b.ts': `fastify.route({\n  method: 'PUT',\n  url: '/d' })\napp.get('env')`,
    'c.py': `@app.route('/e', methods=['GET', "POST"])\ndef e(): pass\n@bp.route("/f")\n@router.delete("/g/{id}")`,
    'a.test.js': `app.get('/test', show)`,
  })
  const [, ...lines] = (await call('schema_docs', {})).output.split('\n')
  expect(lines).toEqual([
    'GET /a a.js:1',
    'POST /c a.js:4',
    'PUT /d b.ts:1',
    'GET /e c.py:1',
    'POST /e c.py:1',
    'GET /f c.py:3',
    'DELETE /g/{id} c.py:4',
  ])
  // Finding no routes is a successful answer, not a failure.
  const { call: inEmpty } = toolWorkspace()
  expect(await inEmpty('schema_docs', {})).toMatchObject({
    ok: true,
    output: expect.stringContaining('no routes'),
  })
})

test('icon_font_search prints the lines that bring an icon or a font in', async () => {
  // Most files are empty because only their names matter; react-icons is read from its types. The
  // packages lie above "app", so the search has to climb to the workspace.
  const { call } = toolWorkspace({
    'node_modules/lucide-react/dist/esm/icons/house.js': '',
    'node_modules/lucide-react/dist/esm/icons/house-plus.js': '',
    'node_modules/react-icons/fa/index.d.ts': 'export declare const FaHome: IconType;\n',
    'node_modules/@fortawesome/free-solid-svg-icons/faHouse.js': '',
    'node_modules/bootstrap-icons/icons/house.svg': '',
    'node_modules/@fontsource/inter/index.css': '',
    'app/package.json': '{}',
  })
  const { output } = await call('icon_font_search', { query: 'home, Inter', path: 'app' })
  // Trimming removes the indentation, so the alignment isn't tested. House comes before HousePlus
  // because a whole-name match ranks higher.
  expect(output.split('\n').map((line) => line.trim())).toEqual([
    'Installed in this project:',
    'lucide-react:',
    "home: import { House } from 'lucide-react'",
    "import { HousePlus } from 'lucide-react'",
    'react-icons/fa:',
    "home: import { FaHome } from 'react-icons/fa'",
    'bootstrap-icons:',
    `home: import 'bootstrap-icons/font/bootstrap-icons.css' and <i class="bi bi-house"></i>`,
    '@fortawesome/free-solid-svg-icons:',
    "home: import { faHouse } from '@fortawesome/free-solid-svg-icons'",
    '@fontsource/inter:',
    "inter: import '@fontsource/inter'",
  ])
  const { call: inEmpty } = toolWorkspace()
  expect((await inEmpty('icon_font_search', { query: 'home' })).output).toContain('npm install lucide-react')
})

test('env_manager lists versions, and says how far a choice reaches', async () => {
  const home = tempFolder()
  // Sorted as text, 20.11.1 would come before 20.2.0 and 9.1.0 last; the expected list is in
  // number order.
  for (const version of ['v9.1.0', 'v20.2.0', 'v20.11.1'])
    mkdirSync(join(home, 'versions/node', version), { recursive: true })
  writeFileSync(join(home, 'nvm.sh'), '')
  vi.stubEnv('NVM_DIR', home)
  // Answers "versions" with two versions and everything else with 3.2.2, the one that the list
  // marks as active.
  const versions = '[ "$1" = versions ] && printf "3.2.2\\n3.3.0\\n" || echo 3.2.2'
  standIns({ rbenv: versions }, { alone: true })
  const { call, text, asked, put } = toolWorkspace()
  expect((await call('env_manager', { action: 'list' })).output).toBe(
    'nvm (Node.js): 9.1.0, 20.2.0, 20.11.1\nrbenv (Ruby): 3.2.2 [active], 3.3.0',
  )
  const use = (manager: string, version: string) => call('env_manager', { action: 'use', manager, version })
  // "20" fits two versions, and the higher, 20.11.1, is chosen. The answer gives a prefix to put
  // before a command.
  expect((await use('nvm', '20')).output).toContain(`. '${home}/nvm.sh' && nvm use '20.11.1' && <command>`)
  put('.ruby-version', '3.2.2\n')
  expect((await use('rbenv', '3.3')).ok).toBe(true)
  // The requests are counted over all calls so far: exactly one command and one file write.
  expect([text('.ruby-version'), asked.map(({ kind }) => kind)]).toEqual(['3.3.0\n', ['command', 'write']])
  expect((await use('rbenv', '9')).output).toContain('has no version "9" (installed: 3.2.2, 3.3.0)')
  expect((await use('pyenv', '3')).output).toMatch(/^env_manager: pyenv is not installed — /)
})
