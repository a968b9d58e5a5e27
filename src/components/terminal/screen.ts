import '@xterm/xterm/css/xterm.css'
import { FitAddon } from '@xterm/addon-fit'
import { Unicode11Addon } from '@xterm/addon-unicode11'
import { type IUnicodeVersionProvider, Terminal } from '@xterm/xterm'
import { cssValue, terminalThemeFromCss } from './theme.ts'

export interface Screen {
  terminal: Terminal
  write(text: string): void
  cellsOf: (letter: string) => number
  /** Gives it as many rows and columns as there is room for. */
  resize(): void
  close(): void
}

/** Puts a terminal's screen into this place. It follows the place's size and the page's colours. */
export function openScreen(place: HTMLElement, options: { fontSize: number; scrollback: number }): Screen {
  const terminal = new Terminal({
    ...options,
    fontFamily: cssValue('font-mono-x') || "'IBM Plex Mono', Menlo, Consolas, monospace",
    theme: terminalThemeFromCss(),
    allowTransparency: true,
    cursorBlink: true,
    // Commands end their lines as files do. Without it, they would run down like stairs.
    convertEol: true,
    allowProposedApi: true,
  })
  const widths = letterWidths()
  terminal.unicode.register(widths)
  terminal.unicode.activeVersion = widths.version
  const size = new FitAddon()
  terminal.loadAddon(size)
  terminal.attachCustomKeyEventHandler(isForTerminal(terminal))
  terminal.open(place)
  const { write, stop } = pacedWriter(terminal)
  // Backspace goes on at the end of the row above, where the line has wrapped.
  write('\x1b[?45h')

  const resize = () => {
    // A strip that is folded has no room for a single letter.
    if (place.clientWidth > 0 && place.clientHeight > 0) size.fit()
  }
  resize()
  const watched = new ResizeObserver(resize)
  watched.observe(place)
  // The shell writes the new theme on the page's root after everything in it was drawn.
  const recoloured = new MutationObserver(() => {
    terminal.options.theme = terminalThemeFromCss()
  })
  recoloured.observe(document.documentElement, { attributeFilter: ['data-theme', 'data-accent'] })

  return {
    terminal,
    write,
    cellsOf: (letter) => widths.wcwidth(letter.codePointAt(0) ?? 0),
    resize,
    close() {
      stop()
      watched.disconnect()
      recoloured.disconnect()
      terminal.dispose()
    },
  }
}

const MOST_A_FRAME = 65_536
const FRAME_MS = 12

/** Hands the emulator as much as it can show in a frame: a flood of output must not stop the window. */
function pacedWriter(terminal: Terminal) {
  let waiting = ''
  let isBusy = false
  let size = 4096
  function next(): void {
    const portion = waiting.slice(0, size)
    waiting = waiting.slice(size)
    isBusy = portion !== ''
    if (!isBusy) return
    const began = performance.now()
    terminal.write(portion, () => {
      if (!waiting) return next()
      const pace = FRAME_MS / (performance.now() - began)
      size = Math.min(MOST_A_FRAME, Math.max(1024, Math.round(size * Math.min(2, pace))))
      requestAnimationFrame(next)
    })
  }
  return {
    write(text: string): void {
      waiting += text
      if (!isBusy) next()
    },
    stop(): void {
      waiting = ''
    },
  }
}

/**
 * Keys with Ctrl or Cmd belong to the window, which copies, pastes and has its shortcuts. The emulator would swallow
 * them, and take Ctrl+M for Enter. Only Ctrl+C is its own, as long as there is nothing to copy.
 */
const isForTerminal =
  (terminal: Terminal) =>
  ({ ctrlKey, metaKey, code }: KeyboardEvent): boolean =>
    !(ctrlKey || metaKey) || (ctrlKey && code === 'KeyC' && !terminal.hasSelection())

/** The table that the emulator itself is going to use: emoji, for one, are two cells wide. */
function letterWidths(): IUnicodeVersionProvider {
  let widths: IUnicodeVersionProvider | undefined
  const register = (provider: IUnicodeVersionProvider) => {
    widths = provider
  }
  new Unicode11Addon().activate({ unicode: { register } } as unknown as Terminal)
  if (!widths) throw new Error('The terminal has no table of letter widths.')
  return widths
}
