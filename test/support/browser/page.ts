import { writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Session } from '../../../main/platform/chromium/cdp.ts'
import { withTimeout } from '../../../shared/base/async.ts'

/** A page as a user and a curious developer meet it. */
export interface TestPage {
  session: Session
  /** Leaves for another address and waits until it has loaded. */
  open(url: string): Promise<void>
  /** The value of an expression, awaited when it is a promise. */
  evaluate<T = unknown>(expression: string): Promise<T>
  /** Waits until the expression is neither false nor empty, and gives its value. */
  until<T = unknown>(expression: string): Promise<T>
  /** In the middle of the first element that fits the selector, as soon as there is one. */
  click(selector: string): Promise<void>
  /** Into whatever has the focus. */
  type(text: string): Promise<void>
  /** A key by its name, such as "Enter" or "Control+Shift+V". */
  press(keys: string): Promise<void>
  /** Writes a PNG. */
  screenshot(file: string): Promise<void>
}

const PATIENCE_MS = 30_000

export function testPage(session: Session): TestPage {
  async function evaluate<T>(expression: string): Promise<T> {
    const asked = session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    // A page that is replaced meanwhile never answers.
    const { result, exceptionDetails } = await withTimeout(asked, PATIENCE_MS, `No answer: ${expression}`)
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value as T
  }

  async function until<T>(expression: string): Promise<T> {
    const end = Date.now() + PATIENCE_MS
    let last: unknown
    while (Date.now() < end) {
      // A page that is just being replaced fails, or never answers.
      last = await withTimeout(evaluate(expression), 1000, 'silent').catch((error: Error) => error)
      if (last && !(last instanceof Error)) return last as T
      await sleep(30)
    }
    throw new Error(`Still ${last instanceof Error ? last.message : JSON.stringify(last)}: ${expression}`)
  }

  return {
    session,
    async open(url) {
      await session.send('Page.enable', {})
      const loaded = new Promise((resolve) => session.on('Page.loadEventFired', resolve))
      await session.send('Page.navigate', { url })
      await loaded
    },
    evaluate,
    until,
    async click(selector) {
      // What moves away just then is missed, and whoever sees that presses again.
      for (let landed = false; !landed; ) {
        const [x, y] = await until<[number, number]>(`(() => {
          const element = document.querySelector(${JSON.stringify(selector)})
          element?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
          const box = element?.getBoundingClientRect()
          delete window.missed
          addEventListener('mousedown', ({ target }) => {
            window.missed = !target.closest?.(${JSON.stringify(selector)})
          }, { capture: true, once: true })
          return box?.width && [box.x + box.width / 2, box.y + box.height / 2]
        })()`)
        const where = { x, y, button: 'left', clickCount: 1 } as const
        await session.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y })
        await session.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...where })
        await session.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...where })
        // A press that closes its page or leads away has met what it was meant for.
        landed = !(await withTimeout(evaluate('window.missed'), 1000, 'silent').catch(() => false))
      }
    },
    async type(text) {
      await session.send('Input.insertText', { text })
    },
    async press(keys) {
      const names = keys.split(/\+(?=.)/)
      const key = names.pop() ?? ''
      const modifiers = names.reduce((bits, name) => bits | (MODIFIERS[name] ?? 0), 0)
      const stroke = { modifiers, ...strokeOf(key) }
      const text = modifiers & ~SHIFT ? {} : textOf(key)
      await session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...stroke, ...text })
      await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...stroke })
    },
    async screenshot(file) {
      const { data } = await session.send('Page.captureScreenshot', { format: 'png' })
      writeFileSync(file, Buffer.from(data, 'base64'))
    },
  }
}

const SHIFT = 8
const MODIFIERS: Record<string, number> = { Alt: 1, Control: 2, Meta: 4, Shift: SHIFT }

const KEY_CODES: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
  F1: 112,
  ',': 188,
  '.': 190,
  '/': 191,
  '`': 192,
}

function strokeOf(key: string): { key: string; code: string; windowsVirtualKeyCode: number } {
  const kind = /^[a-z]$/i.test(key) ? 'Key' : /^\d$/.test(key) ? 'Digit' : ''
  return {
    key,
    code: kind + key.toUpperCase(),
    windowsVirtualKeyCode: KEY_CODES[key] ?? key.toUpperCase().charCodeAt(0),
  }
}

function textOf(key: string): { text?: string } {
  if (key === 'Enter') return { text: '\r' }
  return key.length === 1 ? { text: key } : {}
}
