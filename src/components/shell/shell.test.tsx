/*
 * Tests the whole shell as a user meets it: it is drawn with made-up surfaces, driven by clicks,
 * keys and store actions, and judged by the page and the store. The surfaces come in through a
 * context, so a test can take one away or make one fail. The store is shared by the module, so
 * tests put it into the state they need, and changes made outside an event go through act to be
 * drawn before the next check. The last tests call appearanceOf directly, without drawing.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { type Surfaces, SurfacesContext, type View } from '../../hooks/surfaces.ts'
import { useAppStore } from '../../store/appStore.ts'
import { WorkspaceIcon } from '../icons/index.tsx'
import { lazySurface } from '../ui/lazySurface.tsx'
import { Modal } from '../ui/Modal.tsx'
import { Shell } from './AppShell.tsx'
import { appearanceOf } from './useAppearance.ts'

/**
 * For a panel that only has to exist: its presence is what lets a shortcut work, and what it draws
 * is not looked at.
 */
const Nothing = () => null
/**
 * Makes a view whose page says its own name, so that a test can find the page by its text.
 */
const view = (name: View['view'], no: string, group: 'primary' | 'more'): View => ({
  view: name,
  no,
  group,
  label: `rail.${name}`,
  icon: WorkspaceIcon,
  page: () => <p>the {name} page</p>,
})
/**
 * The smallest set with both groups: two views on the rail and one behind "More views". There are
 * no files, terminal, settings or search, so their buttons must be missing too.
 */
const SURFACES: Surfaces = {
  views: [view('home', '00', 'primary'), view('workspace', '01', 'primary'), view('usage', '05', 'more')],
  panels: {
    chat: () => <textarea aria-label="composer" />,
    preview: () => <p>the preview</p>,
    palette: Nothing,
  },
}

const shell = (surfaces = SURFACES) =>
  render(
    <SurfacesContext value={surfaces}>
      <Shell />
    </SurfacesContext>,
  )
const store = () => useAppStore.getState()
/**
 * Reads the labels in document order, which is what the tests of the rail's order compare.
 */
const railLabels = () =>
  [...document.querySelectorAll('.rail-btn')].map((button) => button.getAttribute('aria-label'))

// Each test begins at home in a booted window; one that needs another start sets it before
// drawing.
beforeEach(() => useAppStore.setState({ booted: true, rail: 'home' }))

test('the program asks for a folder in the window, and again when there is none', async () => {
  useAppStore.setState((s) => ({ settings: { ...s.settings, recentPaths: ['/work/lamp'] } }))
  shell()
  // The shell has to be drawn first, because the function is looked up on the window afterwards.
  const { askFolder } = window as unknown as { askFolder(path: string, isMissing: boolean): Promise<unknown> }
  const ask = (isMissing: boolean) => {
    let answer: Promise<unknown> | undefined
    // The braces matter: if the callback returned the promise, act would wait for an answer that
    // comes only after the click further down.
    act(() => {
      answer = askFolder('/home/me', isMissing)
    })
    return answer
  }
  // The promise stays open while the dialog is used and is awaited only after the click; awaiting
  // it here would hang the test.
  const typed = ask(true)
  expect(screen.getByRole('alert').textContent).toBe('There is no such folder.')
  fireEvent.change(screen.getByLabelText(/^Folder path/), { target: { value: '/srv' } })
  fireEvent.click(screen.getByText('Open'))
  expect(await typed).toBe('/srv')
  const recent = ask(false)
  fireEvent.click(screen.getByText('/work/lamp'))
  expect(await recent).toBe('/work/lamp')
  // Cancelling resolves with null and does not reject, so the caller can tell "no folder" from a
  // path.
  const none = ask(false)
  fireEvent.click(screen.getByText('Cancel'))
  expect(await none).toBeNull()
})

test('in Arabic the page turns at once, and the rail keeps its order', () => {
  shell()
  // "Usage" is not in the list because it belongs to the group "more" and its menu is still
  // closed.
  expect(railLabels()).toEqual(['Home', 'Workspace', 'More views', 'Live preview'])
  fireEvent.click(screen.getByLabelText('Toggle language AR/EN'))
  expect(document.documentElement).toMatchObject({ lang: 'ar', dir: 'rtl' })
  expect(screen.getByLabelText('ابحث أو شغّل أمراً…')).toBeTruthy()
  // The same four buttons in the same order: only the words change, although the page now runs
  // from right to left.
  expect(railLabels()).toEqual(['الرئيسية', 'مساحة العمل', 'المزيد من العروض', 'معاينة حيّة'])
})

test('the preview covers every view, and a click on one uncovers it', () => {
  shell()
  // The store's rail value is still "home" under the preview, so the click below has to both
  // choose a view and close the preview.
  act(() => store().setPreviewOpen(true))
  expect(screen.getByText('the preview')).toBeTruthy()
  fireEvent.click(screen.getByLabelText('Workspace'))
  expect(screen.queryByText('the preview')).toBeNull()
  expect(screen.getByText('the workspace page')).toBeTruthy()

  // Once more by way of the menu, which takes another path than the buttons on the rail and must
  // uncover the view as well.
  act(() => store().setPreviewOpen(true))
  fireEvent.click(screen.getByLabelText('More views'))
  fireEvent.click(screen.getByTestId('rail-more-usage'))
  expect(screen.getByText('the usage page')).toBeTruthy()
  // Choosing an item also closes the menu.
  expect(screen.queryByRole('menu')).toBeNull()
})

test('Escape leaves focus mode, but not from the composer or under a dialog', () => {
  const { rerender } = shell()
  act(() => store().setFocusMode(true))
  // One selector for all three parts: null means that none of them is left. The chat stays, as its
  // composer is used next.
  expect(document.querySelector('.rail, .work-slot, .statusbar')).toBeNull()

  fireEvent.keyDown(screen.getByLabelText('composer'), { key: 'Escape' })
  expect(store().focusMode).toBe(true)

  const onClose = vi.fn()
  // The shell keeps its place in the tree, so rerender updates the one already mounted and focus
  // mode goes on while the dialog comes and goes.
  const withDialog = (open: boolean) => (
    <SurfacesContext value={SURFACES}>
      <Shell />
      <Modal open={open} onClose={onClose} title="Dialog">
        text
      </Modal>
    </SurfacesContext>
  )
  rerender(withDialog(true))
  fireEvent.keyDown(document.body, { key: 'Escape' })
  // One Escape serves one purpose: the dialog is told once, and focus mode stays on. The mock
  // closes nothing, so the dialog is taken away by the next rerender.
  expect([onClose.mock.calls.length, store().focusMode]).toEqual([1, true])

  rerender(withDialog(false))
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(store().focusMode).toBe(false)
})

test('a view has a frame with its name, the way out and the way back to the workspace', () => {
  shell()
  act(() => store().openView('usage'))
  const stage = screen.getByRole('region', { name: 'Usage' })
  // The text of the frame run together: number "05", name "Usage", the page, then the button
  // "Workspace" that leads back.
  expect(stage.textContent).toBe('05Usagethe usage pageWorkspace')
  fireEvent.click(within(stage).getByText('Workspace'))
  const workspace = screen.getByRole('region', { name: 'Workspace' })
  // The workspace's own frame has no button back to itself, so the text ends with the page.
  expect(workspace.textContent).toBe('01Workspacethe workspace page')
  fireEvent.click(within(workspace).getByLabelText('Close'))
  // Home is drawn without a frame, so no ancestor with the class "stage" may be found.
  expect(screen.getByText('the home page').closest('.stage')).toBeNull()
})

test('a dialog shows itself while the store says so', () => {
  const dialogs = ['welcome', 'whatsNew'] as const
  // Each panel draws its own key, so the names found on the page tell which dialogs are open.
  const panels = Object.fromEntries(dialogs.map((name) => [name, () => <p>{name}</p>]))
  shell({ ...SURFACES, panels })
  const open = () => dialogs.filter((name) => screen.queryByText(name))
  // Without a workspace only the welcome shows.
  expect(open()).toEqual(['welcome'])
  // With a workspace and loaded settings the welcome goes, but onboardingDone is not yet set and
  // holds back the news.
  act(() => useAppStore.setState({ workspace: '/w', settingsLoaded: true }))
  // To a newcomer nothing is news.
  expect(open()).toEqual([])
  act(() => store().updateSettings({ onboardingDone: true }))
  expect(open()).toEqual(['whatsNew'])
})

test('what is not there is not offered', () => {
  // One view and no panels: fewer than two places, so the rail goes altogether.
  shell({ views: SURFACES.views.slice(0, 1), panels: {} })
  expect(document.querySelector('.rail')).toBeNull()
  for (const name of ['Settings', 'Focus mode', 'Search or run a command…', 'Toggle terminal'])
    expect(screen.queryByLabelText(name)).toBeNull()
  // The shortcut must not open a palette that does not exist, or the store would claim something
  // is open that cannot be drawn.
  fireEvent.keyDown(document.body, { key: 'k', ctrlKey: true })
  expect(store().paletteOpen).toBe(false)
  // A name without a view falls back to the first one in the list, here home.
  act(() => store().setRail('wiki'))
  expect(screen.getByText('the home page')).toBeTruthy()
})

// The first row has a capital K, as Shift gives it, and must still match. The last has no Ctrl or
// Meta and must do nothing, as it is plain typing.
test.each([
  [{ key: 'K', ctrlKey: true, shiftKey: true }, { paletteOpen: true }],
  [{ key: 'p', metaKey: true }, { paletteOpen: true }],
  [{ key: 'k' }, { paletteOpen: false }],
])('the key %o: %o', (key, state) => {
  shell()
  fireEvent.keyDown(document.body, key)
  expect(store()).toMatchObject(state)
})

test('Ctrl+B folds the files of the project out and in', () => {
  // These panels replace the usual ones, so the files are the only panel.
  shell({ ...SURFACES, panels: { files: () => <p>the files</p> } })
  const press = () => fireEvent.keyDown(document.body, { key: 'b', ctrlKey: true })
  press()
  expect(screen.getByText('the files')).toBeTruthy()
  press()
  expect(screen.queryByText('the files')).toBeNull()
  press()
  // The drawer is open again after the third press. WorkSlot's key for it then changes from
  // "stage-home" to "stage-usage", so it is mounted anew and starts folded.
  act(() => store().openView('usage'))
  expect(screen.queryByText('the files')).toBeNull()
})

/**
 * It lives outside the component so that the test can mend it between two draws. It is not set
 * back afterwards.
 */
let isBroken = true
function Fragile() {
  if (isBroken) throw new Error('bad row')
  return <p>the chat</p>
}

test('a surface that cannot be drawn leaves the others alone, and can be tried again', () => {
  // React reports caught errors on the console too; this keeps the expected one out of the test's
  // output.
  vi.spyOn(console, 'error').mockReturnValue()
  // The boundary logs through the bridge, so the call needs an answer.
  fakeBridge.answer({ log: () => true })
  shell({ ...SURFACES, panels: { chat: Fragile } })
  expect(screen.getByText('bad row')).toBeTruthy()
  // The chat failed, yet the page beside it is drawn: each has its own boundary.
  expect(screen.getByText('the home page')).toBeTruthy()
  expect(fakeBridge.calls('log')[0]?.[1]).toMatch(/^surface-crash\[chat\]: Error: bad row/)
  // This has to come before the click, since the retry draws at once and would be caught again.
  isBroken = false
  fireEvent.click(screen.getByText('Try again'))
  expect(screen.getByText('the chat')).toBeTruthy()
})

test('a dialog is fetched when it is opened, and anew after that has failed', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The single refusal is used up by the first call; later calls get the value set on the next
  // line.
  const fetchScript = vi.fn().mockRejectedValueOnce(new Error('script is gone'))
  fetchScript.mockResolvedValue(() => <p>the settings</p>)
  shell({ views: [], panels: { settings: lazySurface(fetchScript) } })
  // Drawing the shell alone must not fetch the script; opening the dialog does.
  expect(fetchScript).not.toBeCalled()

  act(() => store().setSettings(true))
  expect(await screen.findByText('script is gone')).toBeTruthy()
  // The notice of a failed dialog stands in a dialog itself, and so closes with Escape.
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(screen.queryByRole('dialog')).toBeNull()
  // Opening it again has to call the fetch a second time; a remembered refusal would show the old
  // error for good.
  act(() => store().setSettings(true))
  expect(await screen.findByText('the settings')).toBeTruthy()
})

test('no theme is shown in place of the stored one', () => {
  useAppStore.setState({ booted: false, settingsLoaded: false })
  // The document outlives a single test, so a theme left by an earlier shell would spoil the check
  // for none.
  delete document.documentElement.dataset.theme
  shell()
  expect(document.documentElement.dataset.theme).toBeUndefined()
  // Loaded settings are enough for the theme to appear; booted is still false.
  act(() => useAppStore.setState({ settingsLoaded: true }))
  expect(document.documentElement.dataset.theme).toBe('obsidian')
})

test('"follow" takes the theme of the system, and its changes', () => {
  const system = Object.assign(new EventTarget(), { matches: false })
  vi.spyOn(window, 'matchMedia').mockReturnValue(system as unknown as MediaQueryList)
  shell()
  const { dataset } = document.documentElement
  expect([dataset.theme, dataset.themeMode]).toEqual(['obsidian', 'follow'])
  // The value is changed before the event, so that a listener reading it then finds the new one:
  // false gives "obsidian", true gives "light".
  system.matches = true
  system.dispatchEvent(new Event('change'))
  expect(dataset.theme).toBe('light')
  act(() => store().updateSettings({ theme: 'midnight' }))
  // With a fixed theme the mode is emptied, so it no longer says "follow".
  expect([dataset.theme, dataset.themeMode]).toEqual(['midnight', ''])
})

// Values out of range are treated differently: a zoom of 1.3 falls back to 1, not to the nearby
// 1.25, while a speed of 5 is held at 3. A speed of 0 gives 1, so it does not stop motion.
test.each([
  [
    { zoom: 1.3, motionSpeed: 5 },
    { '--zoom-factor': '1', '--motion-scale': '3' },
  ],
  [
    { zoom: 1.25, motionSpeed: 0 },
    { '--zoom-factor': '1.25', '--motion-scale': '1' },
  ],
])('the appearance %o: %o', (ui, variables) => {
  expect(appearanceOf(ui).variables).toEqual(variables)
})

test('a plain page has no effects, whatever the settings say', () => {
  // The second argument marks the page as plain and outweighs both the strong glass and the glow
  // asked for here.
  const { data } = appearanceOf({ glassLevel: 'strong', ambientGlow: true }, true)
  expect(data).toMatchObject({ glass: 'off', ambient: 'off', specular: 'off' })
})
