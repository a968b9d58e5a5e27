import type { ITheme } from '@xterm/xterm'

/** Where each colour of the terminal comes from in the style sheet, and what stands in for one that is missing. */
const COLOURS = {
  foreground: ['ink', '#F2F2F2'],
  cursor: ['acc', '#A3E635'],
  cursorAccent: ['acc-ink', '#0B0D02'],
  selectionBackground: ['sel', 'rgba(163, 230, 53, 0.24)'],
  black: ['bg1', '#1A1A1A'],
  red: ['bad', '#FFFFFF'],
  green: ['ok', '#A3E635'],
  yellow: ['warn', '#BFBFBF'],
  blue: ['acc2', '#A8A8A8'],
  magenta: ['agent', '#8F8F8F'],
  cyan: ['acc', '#A3E635'],
  white: ['dim', '#A9A9A9'],
  brightBlack: ['faint', '#787878'],
  brightRed: ['bad', '#FFFFFF'],
  brightGreen: ['ok', '#A3E635'],
  brightYellow: ['warn', '#BFBFBF'],
  brightBlue: ['acc2', '#A8A8A8'],
  brightMagenta: ['agent', '#8F8F8F'],
  brightCyan: ['acc', '#A3E635'],
  brightWhite: ['ink', '#F2F2F2'],
} satisfies { [Slot in keyof ITheme]: [from: string, missing: string] }

export const terminalThemeFromCss = (): ITheme => ({
  background: '#00000000',
  ...Object.fromEntries(
    Object.entries(COLOURS).map(([slot, [from, missing]]) => [slot, cssValue(from) || missing]),
  ),
})

export const cssValue = (name: string): string =>
  getComputedStyle(document.documentElement).getPropertyValue(`--${name}`).trim()

/** "#rrggbb" as an escape sequence wants it; nothing for a colour that is written in another way. */
function hexToRgbTriplet(colour: string): string | null {
  const digits = /^#([0-9a-f]{6})$/i.exec(colour.trim())?.[1]
  return digits ? (digits.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16)).join(';') : null
}

const TRIPLETS = { faint: '124;141;161', acc: '163;230;53', bad: '255;104;120' }

export const coloured = (from: keyof typeof TRIPLETS, text: string): string =>
  `\x1b[38;2;${hexToRgbTriplet(cssValue(from)) ?? TRIPLETS[from]}m${text}\x1b[0m`

export const terminalPrompt = (): string => `${coloured('acc', '❯')} `
