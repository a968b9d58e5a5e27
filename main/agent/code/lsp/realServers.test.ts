/*
 * Runs real language servers on small temporary workspaces and compares the text that the lsp
 * tools return. Each test first puts a folder with the wanted server at the front of PATH, then
 * writes files and asks through the same tool calls as the model would. Some files are changed
 * between questions, so the tests also cover how a running server learns of new text. After each
 * test the peers are ended, so that the next one does not meet them.
 */
import { cpSync, existsSync, mkdirSync, symlinkSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { endAllPeers } from '../../rpc/peer.ts'

/* The servers themselves: they differ in more than anybody would think of. */

const modules = join(import.meta.dirname, '../../../../node_modules')

afterEach(endAllPeers)

/**
 * Places in this text are used below: x stands at 4:7 with the wrong type, and the call of greet
 * at 5:1 is where questions start unless they say otherwise.
 */
const A = `export function greet(name: string): string {
  return name;
}
const x: number = 'no';
greet('a');
`
const B = `import { greet } from './a';
greet('b');
`

/** The folder of the server that people have who installed it with a TypeScript before 7. */
function earlierTypescript(): string {
  const top = tempFolder()
  mkdirSync(join(top, 'node_modules'))
  const server = join(top, 'node_modules', 'typescript-language-server')
  // Copied, not linked: Node resolves imports from a file's real path, so a link would lead back
  // to the shared node_modules and miss the TypeScript that is linked beside it here.
  cpSync(join(modules, 'typescript-language-server'), server, { recursive: true })
  symlinkSync(join(modules, 'typescript-5'), join(top, 'node_modules', 'typescript'))
  symlinkSync(join(server, 'lib', 'cli.mjs'), join(top, 'typescript-language-server'))
  return top
}

// The folder names hold brackets, a space and Arabic letters, which have to survive the way into a
// URI and back.
test.each([
  ['TypeScript 7', () => join(modules, '.bin'), 'app/(group)/[id]'],
  ['an earlier TypeScript', earlierTypescript, 'مشروع جديد'],
])('%s answers for a folder without settings, and runs nothing of it', async (_, programs, folder) => {
  vi.stubEnv('PATH', programs() + delimiter + process.env.PATH)
  // The workspace brings its own tsserver.js, which would write this file if it were run. That it
  // does not exist at the end shows that the script was not executed.
  const owned = join(tempFolder(), 'owned')
  const { at, put, text, call } = toolWorkspace({
    [`${folder}/a.ts`]: A,
    [`${folder}/b.ts`]: B,
    'c.jsx': '/** A part. */\nexport const C = () => <b>hi</b>;\n',
    'node_modules/typescript/package.json': '{ "name": "typescript", "version": "5.9.0" }',
    'node_modules/typescript/lib/tsserver.js': `require('node:fs').writeFileSync(${JSON.stringify(owned)}, '')`,
  })
  const [a, b] = [`${folder}/a.ts`, `${folder}/b.ts`]
  const ask = async (tool: string, more: object = {}) => {
    const { output } = await call(tool, { path: a, line: 5, character: 1, ...more })
    return output.split('\n')
  }
  expect(await ask('lsp_diagnostics')).toContain(
    "ERROR 4:7  Type 'string' is not assignable to type 'number'.",
  )
  expect(await ask('lsp_definition')).toEqual([`${at(a)} : 1 : 17`])
  // Sorted, as the order is up to the server. The two places in b.ts must appear although no
  // question names that file.
  expect((await ask('lsp_references')).sort()).toEqual([
    `${at(a)} : 1 : 17`,
    `${at(a)} : 5 : 1`,
    `${at(b)} : 1 : 10`,
    `${at(b)} : 2 : 1`,
  ])
  const [head, ...edits] = await ask('lsp_rename', { new_name: 'hello' })
  expect(head).toBe('Proposed 4 edit(s). Apply with multi_file_edit (approval-gated):')
  expect(edits.filter((edit) => edit.startsWith(`  ${at(b)} : `))).toHaveLength(2)

  // The change is made on disk only, so the next question has to send the new text. Hints may
  // remain; just the errors must be gone.
  put(a, text(a).replace("'no'", '1'))
  expect((await ask('lsp_diagnostics')).filter((line) => line.startsWith('ERROR'))).toEqual([])
  expect(await ask('lsp_diagnostics', { path: 'c.jsx' })).toEqual([
    'No diagnostics — the file is clean according to the language server.',
  ])
  expect(await ask('lsp_hover', { path: 'c.jsx', line: 2, character: 14 })).toContain('A part.')
  expect(existsSync(owned)).toBe(false)
})

test('a file is looked at again when others have changed or are new', async () => {
  vi.stubEnv('PATH', join(modules, '.bin') + delimiter + process.env.PATH)
  const { put, call } = toolWorkspace({
    'my (new)/m.py': 'def f(a):\n    return a\n',
    'my (new)/n.py': 'from m import f\nfrom k import K\nf(1)\n',
  })
  const diagnose = async () => (await call('lsp_diagnostics', { path: 'my (new)/n.py' })).output
  expect(await diagnose()).toBe('ERROR 2:6  Import "k" could not be resolved')
  // The text of n.py stays the same throughout. Its answer can change only when the server hears
  // of k.py, and later of the new m.py, and looks at n.py again.
  put('my (new)/k.py', 'K = 1\n')
  expect(await diagnose()).toBe('No diagnostics — the file is clean according to the language server.')
  put('my (new)/m.py', 'def f(a, b):\n    return a\n')
  expect(await diagnose()).toBe('ERROR 3:1  Argument missing for parameter "b"')
})
