/*
 * Checks two things: how a link in a document is resolved to a wiki page, and what the page view
 * does with the state that the bridge hands it. The link cases call the resolver directly with
 * three fixed pages. The view cases first set the bridge's answers, then render, because the view
 * asks for its wiki as it appears.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { RepoWikiPage, WikiState } from '../../../../shared/learned/wiki.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { linkedPage } from './links.ts'
import { WikiPage } from './WikiPage.tsx'

const page = (slug: string, file: string, body = ''): RepoWikiPage => ({ slug, title: slug, body, file })
/**
 * The heading Setup collides on purpose with the slug of the third page, so '#setup' has two
 * candidates and the heading must win.
 */
const readme = page('shop', 'README.md', '# Shop\n\n## Setup\n\n[how](docs/first-steps.md)')
/**
 * The slug 'setting-up' shares nothing with the file name, so a hit on docs/first-steps.md can
 * come only from the path.
 */
const pages = [readme, page('setting-up', 'docs/first-steps.md', 'Install it.'), page('setup', 'docs/b.md')]

test.each([
  ['docs/first-steps.md', 'setting-up'],
  ['./docs/first-steps.md#linux', 'setting-up'],
  ['setup', 'setup'],
  ['setup.md', 'setup'],
  ['#setting-up', 'setting-up'],
  ['#setup', undefined], // a heading of the page itself
  ['https://example.com/setup', undefined],
  ['//example.com/setup', undefined],
  ['src/main.ts', undefined],
  ['%E0', undefined],
])('a link to %s leads to %s', (href, slug) => {
  expect(linkedPage(pages, readme, href)?.slug).toBe(slug)
})

test('a document finds its neighbours', () => {
  // The link is read from docs/b.md, so 'first-steps.md' means docs/first-steps.md, not a file at
  // the root.
  expect(linkedPage(pages, pages[2] as RepoWikiPage, 'first-steps.md')?.slug).toBe('setting-up')
})

const state = (more: Partial<WikiState> = {}): WikiState => ({
  wiki: { generatedAt: 1, language: 'en', catalog: pages, pages, source: 'repo-docs' },
  stale: false,
  generating: false,
  ...more,
})

test('links lead from page to page', async () => {
  fakeBridge.answer({ wikiGet: () => state() })
  render(<WikiPage workspace="/w" />)
  fireEvent.click(await screen.findByRole('link', { name: 'how' }))
  screen.getByText('Install it.')
  expect(screen.getByRole('button', { name: /setting-up/ }).getAttribute('aria-current')).toBe('page')
})

test('a wiki that could not be written leaves the old one, with the reason', async () => {
  // Holds the resolve function of the pending request, so the test can look at the progress
  // display before it lets the generation end.
  let answer = (_: unknown) => {}
  fakeBridge.answer({
    wikiGet: () => state({ stale: true }),
    wikiGenerate: () => new Promise((resolve) => (answer = resolve)),
  })
  render(<WikiPage workspace="/w" />)
  await screen.findByText('CODE CHANGED')
  fireEvent.click(screen.getByRole('button', { name: 'Regenerate' }))
  screen.getByText('Analyzing the codebase…')
  // Pushed inside act, so that React has redrawn before the synchronous queries below.
  act(() => fakeBridge.push('onAgentEvent', { type: 'wiki_stage', stage: 'catalog', detail: '137' }))
  screen.getByText('Designing the catalog…')
  screen.getByText('137')
  await act(async () => answer({ ok: false, error: 'no_api_key: add one.' }))
  expect(screen.getByRole('alert').textContent).toMatch(/^no_api_key: add one\. — your repo's Markdown docs/)
  // The link belongs to the old README page, which proves that the failure did not clear it.
  screen.getByRole('link', { name: 'how' })
})

test('an unreadable wiki can be read again or written anew', async () => {
  fakeBridge.answer({ wikiGet: () => state({ wiki: null, error: 'The saved wiki is unreadable.' }) })
  useAppStore.setState({ workspace: '/w' })
  render(<WikiPage workspace="/w" />)
  await screen.findByText('The saved wiki is unreadable.')
  screen.getByText('Could not read the wiki for this workspace.')
  screen.getByRole('button', { name: 'Refresh' })
  screen.getByRole('button', { name: 'Generate the wiki' })
})
