import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { detectUrl, parsePortFlag } from './detectUrl.ts'
import { LineBuffer, sanitizeLogLine } from './devLog.ts'
import { devPlan } from './plan.ts'

test.each([
  ['  ➜  Local:   http://localhost:5173/app/', 'http://127.0.0.1:5173/app/'],
  ['Network: http://192.168.1.4:5173/', 'http://127.0.0.1:5173/'],
  ['Running at https://[::1]:8443.', 'https://127.0.0.1:8443'],
  ['see http://localhost/docs and (http://localhost:3000/a?b=1)', 'http://127.0.0.1:3000/a?b=1'],
  ['Listening on :8080', 'http://127.0.0.1:8080'],
  ['Server started on port 3000', 'http://127.0.0.1:3000'],
  ['ready in 350 ms', null],
  ['0.0.0.0:4000', 'http://127.0.0.1:4000'],
  ['compiled main.ts:4000', null],
  ['Listening on port 99999', null],
  ['Error: port 3000 is already in use', null],
  ['Port 5173 is in use, trying another one...', null],
  ['uploaded to http://localhost:5000/failures', 'http://127.0.0.1:5000/failures'],
])('an address in %j: %s', (line, url) => expect(detectUrl(line)).toBe(url))

test.each([
  ['vite --port 4000', 4000],
  ['next dev -p 3005', 3005],
  ['PORT="8123" node server.js', 8123],
  ['serve --port=99999 -p:81', 81],
  ['vite --import 4000', null],
])('the port of %j', (command, port) => expect(parsePortFlag(command)).toBe(port))

test('output is read in lines, whatever pieces it comes in', () => {
  const buffer = new LineBuffer()
  const lines = ['a\r', '\nb', 'c\rd\ne'].flatMap((piece) => buffer.push(piece))
  expect([...lines, ...buffer.flush(), ...buffer.flush()]).toEqual(['a', 'bc', 'd', 'e'])
  expect(
    sanitizeLogLine('\x1b[1;32mok\x1b[0m \x1b]8;;http://a\x1b\\link\x1b]0;t\x07\x1b(B\x1b= \x01x  '),
  ).toBe('ok link  x')
})

const PYTHON = /^python3? /

test.each([
  [{ 'package.json': '{"scripts":{"start":"","serve":"x -p 81"}}' }, 'npm', 'npm run serve', 81],
  [
    { 'package.json': '{"scripts":{"dev":"vite"},"devDependencies":{"vite":"8"}}' },
    'npm',
    'npm run dev',
    5173,
  ],
  [
    { 'package.json': '{"scripts":{"dev":"x"},"dependencies":{"vite":"8"}}', 'next.config.js': '' },
    'npm',
    'npm run dev',
    3000,
  ],
  [{ 'manage.py': '', 'app.py': '' }, 'python', 'manage.py runserver', 8000],
  [{ 'app.py': '', 'requirements.txt': 'fastapi==1' }, 'python', '-m uvicorn app:app', 8000],
  [{ 'app.py': '', 'requirements.txt': 'Flask>=2' }, 'python', 'app.py', 5000],
  [{ 'app.py': '', 'requirements.txt': 'flask-x' }, 'python', 'app.py', 8000],
  [{ 'notebook.py': '' }, 'python', '-m http.server 8000', 8000],
  [{ 'go.mod': '' }, 'go', 'go run .', null],
] as const)('%j with %s is started by %s', async (files, runtime, label, port) => {
  const plan = await devPlan(folderOf(files), runtime)
  if (typeof plan === 'string') throw new Error(plan)
  expect([plan.label.replace(PYTHON, ''), plan.port]).toEqual([label, port])
})

test.each([
  [{}, 'npm', 'No package.json in this workspace — try a Python or static preview target.'],
  [{ 'package.json': '{' }, 'npm', 'package.json is not valid JSON.'],
  [{ 'package.json': '{"scripts":[]}' }, 'npm', 'No dev/start/serve script in package.json.'],
  [{ 'a.txt': '' }, 'python', expect.stringContaining('No Python entry found')],
  [{}, 'go', expect.stringContaining('No go.mod')],
  [{}, 'custom', expect.stringContaining('No custom preview command')],
] as const)('%j with %s says why not', async (files, runtime, reason) => {
  expect(await devPlan(folderOf(files), runtime)).toEqual(reason)
})

function folderOf(files: Readonly<Record<string, string>>): string {
  const folder = tempFolder()
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(folder, name, '..'), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
  return folder
}
