// Goes into pages as text, in front of the scripts that use it.

/** @type {Record<string, string>} Keys by their place, for layouts without Latin letters. */
const PLACES = { Backquote: '`', Comma: ',', Period: '.', Slash: '/', Minus: '-', Equal: '=' }

const WITH_CONTROL = [
  ...'DFGHJNOPSTUW',
  ...['B', 'D', 'N', 'O', 'T', 'W', 'Delete'].map((key) => `Shift+${key}`),
]

/** What would open another window of the browser, or a part of it that a program doesn't have. */
export const BROWSER_KEYS = new Set([
  'F1',
  'F3',
  'F7',
  'Shift+Escape',
  ...WITH_CONTROL.map((key) => `CmdOrCtrl+${key}`),
])

/** "CmdOrCtrl+Shift+V", whatever alphabet the keyboard writes. @param {KeyboardEvent} event */
export function keyName({ key, code, metaKey, ctrlKey, altKey, shiftKey }) {
  const latin = /^[ -~]$|^(?!Dead)../.test(key)
  const cap = latin ? key : (PLACES[code] ?? code.replace(/^(Key|Digit)/, ''))
  return [
    (navigator.platform.startsWith('Mac') ? metaKey : ctrlKey) && 'CmdOrCtrl',
    altKey && 'Alt',
    shiftKey && 'Shift',
    cap.length === 1 ? cap.toUpperCase() : cap,
  ]
    .filter(Boolean)
    .join('+')
}

/**
 * Hears an event after every listener of the page: it goes to the end of the row anew each time.
 * @template {keyof WindowEventMap} Type
 * @param {Type} type @param {(event: WindowEventMap[Type]) => void} listener
 */
export function last(type, listener) {
  const renew = () => {
    removeEventListener(type, listener)
    addEventListener(type, listener)
  }
  addEventListener(type, renew, true)
}
