import { existsSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { buildOfflineWiki } from './offline.ts'
import { scanWorkspace } from './scan.ts'
import { wikiDir } from './store.ts'
import { generateWiki, getWiki, isAllowedWikiWorkspace, parseCatalog } from './wiki.ts'

let workspace = ''

beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  workspace = tempFolder()
})

function project(files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(workspace, name)), { recursive: true })
    writeFileSync(join(workspace, name), content)
  }
}

const SMALL = {
  'README.md': '# Shop\nSells things.',
  'docs/guide.md': 'How to',
  'CHANGELOG.md': '# Changes',
  'src/cart.ts': 'export const cart = []',
  'package.json': JSON.stringify({ name: 'shop', scripts: { dev: ' vite ', none: ' ' } }),
}

const CATALOG = JSON.stringify({
  pages: [
    { slug: 'overview', title: 'Shop', files: ['README.md'] },
    { slug: 'Data Flow!', title: 'Flow', files: ['cart.ts'] },
  ],
})

/** A model that plans two pages, and writes each by its prompt. */
const model = (answer: (prompt: string) => string) => ({
  language: 'en' as const,
  ask: async (_: string, prompt: string) =>
    prompt.startsWith('Here is the file inventory') ? answer('catalog') : answer(prompt),
  onStage: vi.fn(),
})

const titles = (wiki: { pages: { title: string }[] } | null) => wiki?.pages.map(({ title }) => title)

test('without a model a project is read from its documents and its shape', async () => {
  project(SMALL)
  const { wiki, source } = await getWiki(workspace)
  expect(source).toBe('repo-docs')
  expect(titles(wiki)).toEqual(['Shop', 'guide', 'Changes', 'Project structure', 'Scripts & setup'])
  expect(wiki?.pages.at(-1)?.body).toContain('- `dev` → `vite`')
  expect(wiki?.pages.at(-1)?.body).not.toContain('none')
  expect(existsSync(wikiDir(workspace))).toBe(false)

  rmSync(join(workspace, 'README.md'))
  const arabic = await buildOfflineWiki(workspace, 'ar')
  expect(arabic?.catalog.map(({ slug }) => slug)).toEqual(['guide', 'changes', 'page-3', 'page-4', 'page-5'])
  expect(arabic?.pages[2]?.body).toMatch(/^# shop\n/)
})

test('two documents of one title have pages of their own, and an empty folder has none', async () => {
  expect(await getWiki(workspace)).toMatchObject({ wiki: null, error: expect.any(String) })
  project({ 'a.md': '# Setup', 'b.md': '# Setup' })
  const wiki = await buildOfflineWiki(workspace)
  expect(wiki?.catalog.map(({ slug }) => slug).slice(0, 2)).toEqual(['setup', 'setup-2'])
})

test('nothing is read that may hold a secret, or lies elsewhere', async () => {
  const outside = tempFolder()
  writeFileSync(join(outside, 'x.ts'), 'x')
  project({
    'monkey.ts': 'x',
    'service-account.json': 'x',
    'api_key.ts': 'x',
    'secrets/a.ts': 'x',
    'a/b/c/d/e/f/g/deep.ts': 'x',
    'big.ts': 'x'.repeat(512_001),
    'a.png': 'x',
  })
  symlinkSync(outside, join(workspace, 'link'))
  expect((await scanWorkspace(workspace)).map(({ rel }) => rel)).toEqual(['monkey.ts'])
})

test('a model writes the pages that it has planned, from masked sources, and a later change makes them stale', async () => {
  project({ ...SMALL, 'src/cart.ts': 'const key = "sk-ant-api03-abcdefghijklmnopqrstuvwxyz0123456789"' })
  const prompts: string[] = []
  const writer = model((prompt) => {
    prompts.push(prompt)
    return prompt === 'catalog' ? `Sure:\n\`\`\`json\n${CATALOG}\n\`\`\`` : '# Page'
  })
  expect(await generateWiki(workspace, writer)).toEqual({ ok: true, pages: 2 })
  expect(writer.onStage.mock.calls.map(([stage]) => stage)).toEqual(['scan', 'catalog', 'pages', 'save'])
  expect(prompts[2]).toContain('--- src/cart.ts ---\nconst key')
  expect(prompts.join()).not.toContain('abcdefghijklmnop')
  expect(await getWiki(workspace)).toMatchObject({
    stale: false,
    source: 'generated',
    wiki: { catalog: [{ slug: 'overview' }, { slug: 'data-flow' }] },
  })
  project({ 'src/more.ts': 'x' })
  expect((await getWiki(workspace)).stale).toBe(true)

  const broken = model(() => 'no idea')
  expect(await generateWiki(workspace, broken)).toEqual({
    ok: false,
    error: 'The model gave no usable wiki. The saved one was kept.',
  })
  expect((await getWiki(workspace)).source).toBe('generated')
})

test('a failing page is left out; a model that fails leaves the documents', async () => {
  project(SMALL)
  const fails = () => {
    throw new Error('offline')
  }
  expect(await generateWiki(workspace, model(fails))).toMatchObject({ ok: true, offline: true, pages: 5 })
  const half = model((prompt) =>
    prompt === 'catalog' ? CATALOG : prompt.includes('overview') ? 'Text' : fails(),
  )
  expect(await generateWiki(workspace, half)).toEqual({ ok: true, pages: 1, skipped: 1 })
})

test('without a key nothing is written, and one wiki is written at a time', async () => {
  project(SMALL)
  const noKey = { language: 'en' as const, ask: null, onStage: () => {} }
  expect(await generateWiki(workspace, noKey)).toMatchObject({
    error: expect.stringMatching(/^no_api_key: /),
  })
  expect(existsSync(wikiDir(workspace))).toBe(false)
  const first = generateWiki(
    workspace,
    model(() => CATALOG),
  )
  expect(
    await generateWiki(
      workspace,
      model(() => CATALOG),
    ),
  ).toMatchObject({ ok: false })
  expect((await getWiki(workspace)).generating).toBe(true)
  expect(await first).toMatchObject({ ok: true })
})

test('a damaged wiki is told, not hidden behind the documents', async () => {
  project(SMALL)
  mkdirSync(wikiDir(workspace), { recursive: true })
  writeFileSync(join(wikiDir(workspace), 'wiki.json'), '{"pages": [')
  expect(await getWiki(workspace)).toMatchObject({
    wiki: null,
    error: 'The saved wiki is unreadable. Generate it again.',
  })
})

test('a catalog has eight pages at most, each once', () => {
  const pages = Array.from({ length: 12 }, (_, n) => ({ slug: n < 2 ? 'A b' : `p${n}`, title: 't' }))
  expect(parseCatalog(JSON.stringify({ pages })).map(({ slug }) => slug)).toEqual([
    'a-b',
    'p2',
    'p3',
    'p4',
    'p5',
    'p6',
    'p7',
    'p8',
  ])
  expect(parseCatalog('no')).toEqual([])
})

test('only a project or a folder that was opened here has a wiki', async () => {
  expect(await isAllowedWikiWorkspace(workspace, [])).toBe(false)
  expect(await isAllowedWikiWorkspace(workspace, [`${workspace}/`])).toBe(true)
  expect(await isAllowedWikiWorkspace('/', ['/'])).toBe(false)
  project(SMALL)
  expect(await isAllowedWikiWorkspace(workspace, [])).toBe(true)
})
