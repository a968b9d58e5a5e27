// Goes into the previewed page and its frames as text, in a world of its own: the page sees nothing of it.
import { BROWSER_KEYS, keyName, last } from './keys.js'

const RELOAD = new Set(['F5', 'Shift+F5', 'CmdOrCtrl+F5', 'CmdOrCtrl+R', 'CmdOrCtrl+Shift+R'])
const MODIFIERS = new Set(['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'])

/**
 * Hands on the keys that the page has no use for. They are the program's, which has them wherever the focus is; the
 * browser would reload all of it, or open windows.
 * @param {{ binding: string, accelerators: string[] }} options
 */
export function handOnKeys({ binding, accelerators }) {
  /** @type {(text: string) => void} */
  const post = /** @type {any} */ (globalThis)[binding]

  last('keydown', (event) => {
    // What a page presses by itself is no wish of the user's.
    if (!event.isTrusted || event.defaultPrevented || event.isComposing) return
    const name = keyName(event)
    const reloads = RELOAD.has(name)
    if (reloads || BROWSER_KEYS.has(name) || accelerators.includes(name)) event.preventDefault()
    const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event
    if (reloads) post('reload')
    else if ((ctrlKey || metaKey || altKey || /^(?:Escape|F\d+)$/.test(key)) && !MODIFIERS.has(key))
      post(JSON.stringify({ key, code, ctrlKey, metaKey, altKey, shiftKey }))
  })
}
