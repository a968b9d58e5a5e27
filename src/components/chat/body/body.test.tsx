/*
 * Renders the message components into a test page and checks what a reader would see or click.
 * Most cases go through MarkdownBody with all its real parts, so they also cover the cutting into
 * blocks, links, highlighting and the reveal of a stream. Timers, the clipboard and the bridge are
 * replaced where a case depends on them. Lookups that may be met later, such as colours and links,
 * are wrapped in waitFor.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { MarkdownBody } from './MarkdownBody.tsx'
import { OrAsTyped } from './OrAsTyped.tsx'
import { ThinkingPanel } from './ThinkingPanel.tsx'
import { UsageLine } from './UsageLine.tsx'

/**
 * One flag sets both props: a streamed text here is also the one with the cursor.
 */
const draw = (text: string, streaming = false) =>
  render(<MarkdownBody text={text} cursor={streaming} streaming={streaming} />)
/**
 * The offsets matter to the test of unfinished code: the opening fence line ends at 12, the code
 * at 24 and the closing backticks at 27.
 */
const CODE = 'Run:\n\n```js\nconst a = 1\n```\n'

test('a finished code block is coloured and can be copied', async () => {
  const writeText = vi.fn(async () => undefined)
  vi.stubGlobal('navigator', { ...navigator, clipboard: { writeText } })
  const { container } = draw(CODE)
  // The first render is plain, because the highlighter is imported in an effect and sets state
  // when it arrives.
  await waitFor(() => expect(container.querySelector('.hljs-keyword')).not.toBeNull())
  expect(container.querySelector('.code-head')?.textContent).toBe('js')
  fireEvent.click(screen.getByLabelText('Copy'))
  await waitFor(() => expect(writeText).toHaveBeenCalledWith('const a = 1\n'))
})

test('code that is still being written is a closed block, plain and without a button', async () => {
  // With the module already loaded, missing colours can't be explained by a slow import; they are
  // missing because the message is streaming.
  await import('rehype-highlight')
  // The cuts fall right after the opening fence line, inside the code, after its line break, and
  // after two of the three closing backticks.
  for (const end of [12, 20, 24, 26]) {
    const { container, unmount } = draw(CODE.slice(0, end), true)
    expect(container.querySelector('p')?.textContent).toBe('Run:')
    expect(container.querySelectorAll('pre')).toHaveLength(1)
    expect(container.querySelector('[class*=hljs], button')).toBeNull()
    unmount()
  }
})

test('no HTML, no foreign picture, no script addresses; links open outside', () => {
  const { container } = draw(
    '<img src=x onerror=alert(1)>\n\n![a badge](https://example.org/b.svg)\n\n[a](javascript:alert(1)) [b](https://example.org)',
  )
  // Two ways lead here: the raw tag becomes text in the tags plug-in, and the Markdown picture is
  // replaced by its alt text.
  expect(container.querySelector('img')).toBeNull()
  // getByText throws when nothing matches, so this line is a check by itself.
  screen.getByText('a badge')
  const [bad, good] = screen.getAllByText(/^[ab]$/)
  expect(bad?.getAttribute('href')).toBeNull()
  expect([good?.getAttribute('target'), good?.getAttribute('rel')]).toEqual(['_blank', 'noreferrer'])
})

/**
 * Throws while rendering, as a parser does that recurses too deeply, without needing an input that
 * really exhausts the stack.
 */
function TooDeep(): never {
  throw new RangeError('Maximum call stack size exceeded')
}

test('what cannot be drawn is shown as it was typed', () => {
  // React tells of what was caught.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { container } = render(
    <OrAsTyped text="> > a">
      <TooDeep />
    </OrAsTyped>,
  )
  expect(container.textContent).toBe('> > a')
})

test('a link opens a file that is there and scrolls to a heading; any other is text', async () => {
  // Without a workspace linkedPath returns null, and no file link could be resolved.
  useAppStore.setState({ workspace: '/w' })
  // Only this one path counts as a file. The first link reaches it once "#L3" is cut off and "%20"
  // is decoded; "b.ts" becomes "/w/b.ts" and is refused.
  fakeBridge.answer({ isFile: (path) => path === '/w/src/my a.ts', revealFile: () => true })
  const scrolled = vi.fn()
  // jsdom has no scrollIntoView. The mock records in its contexts the element that each call was
  // made on.
  Element.prototype.scrollIntoView = scrolled
  draw(
    '[file](./src/my%20a.ts#L3) [gone](b.ts) [place](#كيف-تبدأ-1) [nowhere](#x)\n\n# Set up\n\n## كيف تبدأ؟\n\n## كيف تبدأ؟',
  )
  await waitFor(() =>
    expect(screen.getAllByRole('link').map((link) => link.textContent)).toEqual(['file', 'place']),
  )
  fireEvent.click(screen.getByText('file'))
  expect(fakeBridge.calls('revealFile')).toEqual([['/w/src/my a.ts']])
  fireEvent.click(screen.getByText('place'))
  // Both Arabic headings get the same name once the question mark is dropped and the space is a
  // hyphen. The second gets "-1", which makes it the third heading of the answer, index 2.
  expect(scrolled.mock.contexts).toEqual([screen.getAllByRole('heading')[2]])
})

test('a mark leads to its footnote, and the footnote back', async () => {
  const scrolled = vi.fn()
  Element.prototype.scrollIntoView = scrolled
  // The definition at the end makes markdownBlocks return the text as one block, so the mark and
  // its note are parsed together.
  const { container } = draw('It holds.[^why]\n\nMore.\n\n[^why]: Because.')
  const [mark, back] = await waitFor(() => {
    const links = screen.getAllByRole('link')
    expect(links).toHaveLength(2)
    return links
  })
  if (mark) fireEvent.click(mark)
  if (back) fireEvent.click(back)
  expect(scrolled.mock.contexts).toEqual([container.querySelector('li'), mark])
})

test('what would take too long to draw is shown as it was written', () => {
  // Each repeat holds two marks, so the limit of 3000 is passed at the 1501st. There is no line
  // break to go back to, so the cut is at character 6000.
  const { container } = draw(`${'[a]('.repeat(5000)}end`)
  expect(container.querySelector('.undrawn')?.textContent).toMatch(/^.{3,}end$/)
  // 5000 times 4 characters and "end": nothing is lost or doubled between the drawn part and the
  // rest.
  expect(container.textContent).toHaveLength(20_003)
})

test('a very long reply shows its beginning, and all of it on demand', () => {
  const { container } = draw('x'.repeat(150_000))
  const length = () => container.querySelector('p')?.textContent?.length
  expect(length()).toBe(120_000)
  fireEvent.click(screen.getByText('Show full message · 150k chars'))
  expect(length()).toBe(150_000)
  expect(screen.getByText('Show less')).toBeTruthy()
})

test('a stream is revealed bit by bit, and whole once it has ended', () => {
  vi.useFakeTimers()
  const body = (text: string, streaming: boolean) => (
    <MarkdownBody text={text} cursor={streaming} streaming={streaming} />
  )
  const { container, rerender } = render(body('Hello', true))
  expect(container.textContent).toBe('Hello')
  rerender(body('Hello, this is more', true))
  // New text waits for the next frame; the render itself adds nothing.
  expect(container.textContent).toBe('Hello')
  act(() => vi.advanceTimersByTime(16))
  const shown = container.textContent ?? ''
  expect(shown.length).toBeGreaterThan(5)
  // The whole text has 19 characters, so one frame must show some of the 14 that wait, but not
  // all.
  expect(shown.length).toBeLessThan(19)
  // Without the cursor the rest is shown at once, with no timer advanced.
  rerender(body('Hello, this is more.', false))
  expect(container.textContent).toBe('Hello, this is more.')
})

test('reasoning is open while it lasts, then closes and tells its time', () => {
  vi.useFakeTimers()
  // "active" stays true throughout: it is the answer that ends the reasoning here, not the end of
  // the message.
  const panel = (answered: boolean) => <ThinkingPanel text="plan" active answered={answered} />
  const { container, rerender } = render(panel(false))
  const toggle = () => screen.getByTitle(/^(Show|Hide) reasoning$/)
  expect(container.querySelector('.thinking-text')?.textContent).toBe('plan')
  act(() => vi.advanceTimersByTime(3000))
  expect(toggle().textContent).toBe('ThinkingT+00:03')
  rerender(panel(true))
  expect(toggle().getAttribute('aria-expanded')).toBe('false')
  // No thinkMs is given, so the panel's own count of 3 seconds is used. "plan" follows directly
  // because a closed panel shows a peek of its text inside the button.
  expect(toggle().textContent).toBe('Thought for 3splan')
})

test('reasoning that the user has opened stays open', () => {
  const panel = (active: boolean) => <ThinkingPanel text="plan" active={active} thinkMs={1600} />
  const { rerender } = render(panel(false))
  // 1600 ms are rounded to 2 seconds.
  expect(screen.getByText('Thought for 2s')).toBeTruthy()
  fireEvent.click(screen.getByTitle('Show reasoning'))
  rerender(panel(true))
  // Without the click the panel would close here. The user's choice comes before the live state
  // and outlasts it.
  rerender(panel(false))
  // An open panel has no peek, so "plan" is found exactly once; two matches would throw.
  expect(screen.getByText('plan')).toBeTruthy()
  expect(screen.getByTitle('Hide reasoning')).toBeTruthy()
})

// textContent joins the figures without gaps, and the check icon adds no text. The streaming row
// has a time and still must stay empty.
test.each<[Partial<ChatMessage>, string]>([
  [
    { thinkMs: 2500, usage: { inputTokens: 1200, outputTokens: 80, costUsd: 0.0042, estimated: true } },
    '2.5s≈1200 in · 80 out$0.0042',
  ],
  [{ usage: { inputTokens: 1, outputTokens: 2, costUsd: 0 } }, '1 in · 2 out$0.00'],
  [{ thinkMs: 100, streaming: true }, ''],
  [{}, ''],
])('the figures of %j', (more, line) => {
  const { container } = render(
    <UsageLine msg={{ id: 'm', role: 'assistant', content: '', timestamp: 1, ...more }} />,
  )
  expect(container.textContent).toBe(line)
})
