/*
 * Runs the install, enable, disable and uninstall functions against real files in a temporary
 * folder and checks what is left on disk. Before each test a new folder becomes the home through
 * two environment variables, and a platform is set whose `ask` records the question and returns
 * `answer`. A test steers the user's consent by changing `answer`, and reads from `asked` how
 * often and with what text it was asked. Downloads go through request functions built here, so no
 * test needs the network.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { createHeadlessPlatform } from '../../platform/headless.ts'
import { type Question, setPlatform } from '../../platform/index.ts'
import { downloadManifest, type PluginRequest } from './download.ts'
import {
  installPluginFromFile,
  installPluginFromObject,
  installPluginFromUrl,
  installStarter,
  setPluginEnabled,
  uninstallPlugin,
} from './install.ts'
import { listPlugins, pluginFolder } from './store.ts'

let home: string
let asked: Question[]
let answer: number

const commands = () => readdirSync(join(home, 'commands')).sort()
const command = (name: string) => join(home, 'commands', `${name}.md`)
/**
 * The three members that validateManifest insists on. `more` is spread last, so it can add to them
 * or replace them.
 */
const plugin = (id: string, more: object = {}) => ({ id, name: id, version: '1', ...more })
/**
 * The body names its plugin, so a test can read from a shared command file which of them wrote it.
 */
const withPrompt = (id: string, name: string) => plugin(id, { prompts: [{ name, prompt: `by ${id}` }] })

beforeEach(() => {
  home = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', home)
  vi.stubEnv('VAROVA_HOME', home)
  // Made up front because a test writes a command of the user before anything is installed, and
  // that write fails without the folder.
  mkdirSync(join(home, 'commands'))
  asked = []
  // The index of the Install button in isAgreed. Consent is thus the default, and a test that
  // wants a refusal sets 0.
  answer = 1
  setPlatform({
    ...createHeadlessPlatform(),
    // isAgreed only looks at whether there is a window. Without one it answers no, and plugins
    // with servers would be declined before `ask` is reached.
    window: () => ({}) as never,
    ask: async (question) => {
      asked.push(question)
      return answer
    },
  })
})
// The platform is shared by the whole module, so the recording one must not stay behind after a
// test.
afterEach(() => setPlatform(createHeadlessPlatform()))

test('the commands of a plugin come and go with it', async () => {
  await installStarter('vavedi.starter-git')
  // The heading comes from the prompt's description, the rest from its body. With the `s` flag the
  // dot also crosses line breaks, and `$` without `m` is the very end, so exactly one newline
  // follows the last sentence.
  expect(readFileSync(command('ship'), 'utf8')).toMatch(/^# Verify then commit.*\n\n.*Do not push\.\n$/s)
  await setPluginEnabled('vavedi.starter-git', false)
  // The plugin brings two commands, ship and git-changelog, so an empty folder shows that both are
  // gone.
  expect(commands()).toEqual([])
  await setPluginEnabled('vavedi.starter-git', true)
  expect(commands()).toContain('ship.md')
  await uninstallPlugin('vavedi.starter-git')
  expect(commands()).toEqual([])
  expect(listPlugins()).toEqual([])
})

test("the user's own command stays as it is", async () => {
  // Written before the install, under the same name as the prompt of the starter. Neither the
  // install nor the uninstall may touch it.
  writeFileSync(command('research'), 'mine')
  await installStarter('vavedi.starter-web')
  await uninstallPlugin('vavedi.starter-web')
  expect(readFileSync(command('research'), 'utf8')).toBe('mine')
})

test('of two plugins with one command the first by id has it, and hands it on', async () => {
  // b2 comes first and has the command to itself. That a1 then takes it over shows that the id
  // decides, not the time of the install.
  await installPluginFromObject(withPrompt('b2', 'deploy'), 'file')
  await installPluginFromObject(withPrompt('a1', 'deploy'), 'file')
  expect(readFileSync(command('deploy'), 'utf8')).toContain('by a1')
  await setPluginEnabled('a1', false)
  expect(readFileSync(command('deploy'), 'utf8')).toContain('by b2')
})

test('what a server starts is shown before the plugin is stored, and again when it changes', async () => {
  const server = { name: 'x', command: 'sh', args: ['-c', 'touch /tmp/owned'], env: { KEY: 'sk-secret' } }
  const manifest = plugin('tools', { mcpServers: [server] })
  // The question comes before the first write, so after a no there is not even a folder. Its
  // detail names the variable KEY but not its value, and quotes the argument that holds a space.
  answer = 0
  await expect(installPluginFromObject(manifest, 'file')).rejects.toThrow('PLUGIN_DECLINED')
  expect(existsSync(pluginFolder('tools'))).toBe(false)
  expect(asked[0]).toMatchObject({ defaultId: 0, detail: 'sh -c "touch /tmp/owned"\nwith: KEY' })

  answer = 1
  await installPluginFromObject(manifest, 'file')
  // The same servers are already stored, so this install asks nothing. The two questions are the
  // declined one and the first accepted one.
  await installPluginFromObject(manifest, 'file')
  expect(asked).toHaveLength(2)
  // Empty arguments make the servers' JSON differ from the stored one, which is enough for a third
  // question.
  await installPluginFromObject(plugin('tools', { mcpServers: [{ ...server, args: [] }] }), 'file')
  expect(asked).toHaveLength(3)
})

test('a failed install leaves what was there before', async () => {
  await installPluginFromObject(withPrompt('one', 'old'), 'file')
  // A directory where the command file belongs makes its write fail. The owners file below lists
  // new.md under the plugin, so it does not count as the user's own.
  mkdirSync(command('new'))
  writeFileSync(
    join(home, 'plugins/.command-owners.json'),
    JSON.stringify({ v: 1, owners: { 'old.md': 'one', 'new.md': 'one' } }),
  )
  await expect(installPluginFromObject(withPrompt('one', 'new'), 'file')).rejects.toThrow(
    'PLUGIN_COMMAND_WRITE_FAILED: new.md :: ',
  )
  // The new manifest had already been written when the commands failed, so finding the old prompt
  // here shows that the earlier text was put back.
  expect(JSON.parse(readFileSync(join(pluginFolder('one'), 'plugin.json'), 'utf8')).prompts[0].name).toBe(
    'old',
  )
})

test('the skill that a plugin carries becomes one of the user, without its links', async () => {
  // Laid out before the install, which writes the manifest beside it and then copies what it finds
  // in `skills`.
  const skills = join(home, 'plugins/one/skills')
  mkdirSync(join(skills, 'more'), { recursive: true })
  writeFileSync(join(skills, 'SKILL.md'), '# One')
  writeFileSync(join(skills, 'more/notes.md'), 'notes')
  // A link to a folder is not a directory to readdir's entries, so the copy neither follows nor
  // recreates it.
  symlinkSync(home, join(skills, 'linked'))
  await installPluginFromObject(plugin('one'), 'file')
  const adopted = join(home, 'skills/plugin-one')
  expect(readdirSync(adopted, { recursive: true }).sort()).toEqual(['SKILL.md', 'more', 'more/notes.md'])
  await uninstallPlugin('one')
  expect(existsSync(adopted)).toBe(false)
})

test('a picked file', async () => {
  const folder = tempFolder()
  // The capitals check that the extension is compared without regard to case.
  const file = join(folder, 'p.JSON')
  // JSON.parse refuses a leading byte order mark, so this passes only because the mark is taken
  // off first.
  writeFileSync(file, `\uFEFF${JSON.stringify(plugin('picked'))}`)
  expect(await installPluginFromFile(file)).toMatchObject({ id: 'picked', enabled: true, source: 'file' })

  writeFileSync(file, 'no json')
  // The link lies in an allowed folder but leads out of it, so only the check of the real path can
  // catch it.
  symlinkSync('/etc', join(folder, 'etc.json'))
  mkdirSync(join(folder, 'folder.json'))
  // The rows follow the order of the checks in pickedFile.ts. The path with `..` would resolve to
  // a file inside the folder and is refused for its spelling alone.
  for (const [path, fault] of [
    [' ', 'PLUGIN_PATH_INVALID: choose'],
    ['//server/p.json', 'PLUGIN_PATH_BLOCKED: UNC'],
    [`${folder}/a/../p.json`, 'PLUGIN_PATH_BLOCKED: .. traversal'],
    [`${folder}/p.txt`, 'PLUGIN_PATH_INVALID: plugin manifest must be a .json file'],
    ['/etc/p.json', 'PLUGIN_PATH_BLOCKED: file is outside'],
    [`${folder}/etc.json`, 'PLUGIN_PATH_BLOCKED: symlink'],
    [`${folder}/none.json`, 'PLUGIN_NOT_FOUND'],
    [`${folder}/folder.json`, 'PLUGIN_PATH_INVALID: manifest must be a regular file'],
    [file, 'PLUGIN_INVALID: file is not valid JSON'],
  ] as const)
    await expect(installPluginFromFile(path), path).rejects.toThrow(fault)
})

const answers =
  (text: string, status = 200, headers = {}): PluginRequest =>
  async () => ({ ok: true, response: new Response(text, { status, headers }) as never })

test('a download', async () => {
  const address = 'https://example.com/p.json'
  expect(await installPluginFromUrl(address, answers(JSON.stringify(plugin('far'))))).toMatchObject({
    source: 'url',
  })

  // `refused` is the address that was turned down. When it is the one asked for, the fault speaks
  // of a private address; when it is another, of a redirect.
  const refusing =
    (refused: string): PluginRequest =>
    async () => ({ ok: false, error: 'Blocked', refused })
  // Two rows are too large in different ways: one only declares 3,000,000 bytes in its header, the
  // other sends them without declaring a length. The limit is 2,097,152.
  for (const [request, fault] of [
    [answers('<html>'), 'PLUGIN_INVALID: URL did not return JSON'],
    [answers('', 404), 'PLUGIN_FETCH_FAILED: HTTP 404'],
    [answers('{}', 200, { 'content-length': '3000000' }), 'PLUGIN_TOO_LARGE'],
    [answers(' '.repeat(3_000_000)), 'PLUGIN_TOO_LARGE'],
    [refusing(address), 'PLUGIN_URL_BLOCKED: loopback/private'],
    [refusing('http://example.com/'), 'PLUGIN_URL_BLOCKED: manifest redirected'],
    [async () => ({ ok: false, error: 'Timed out' }), 'TIMEOUT: '],
    [async () => ({ ok: false, error: 'No such host' }), 'PLUGIN_FETCH_FAILED: No such host'],
  ] as const)
    await expect(installPluginFromUrl(address, request as PluginRequest)).rejects.toThrow(fault)
})

test.each([
  ['example.com/p.json', 'PLUGIN_URL_INVALID'],
  ['http://example.com/p.json', 'PLUGIN_URL_BLOCKED: only https'],
  ['https://10.0.0.5/p.json', 'PLUGIN_URL_BLOCKED: loopback'],
  ['https://[::1]/p.json', 'PLUGIN_URL_BLOCKED: loopback'],
  ['https://172.16.0.1/p.json', 'PLUGIN_URL_BLOCKED: loopback'],
  ['https://printer.local/p.json', 'PLUGIN_URL_BLOCKED: loopback'],
])('%s is never asked', async (address, fault) => {
  // The mock proves that the address is refused from its text, before any request goes out.
  const request = vi.fn()
  await expect(downloadManifest(address, request)).rejects.toThrow(fault)
  expect(request).not.toHaveBeenCalled()
})
