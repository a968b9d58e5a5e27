// Runs in every document of the window before the document's own scripts. It goes there as text, with what it imports.
import { BROWSER_KEYS, keyName, last } from './keys.js'

/** @typedef {(...args: any[]) => unknown} Heard */

/**
 * Builds `window.varova`, and makes the browser's window behave like a program's.
 * @param {{
 *   binding: string, requests: Record<string, string>, quiet: Record<string, string>, pushes: Record<string, string>,
 *   quietPushes: Record<string, string>, filePathChannel: string, accelerators: string[]
 * }} options What it returns carries what the page's own elements say and hear. Frames get nothing.
 */
export function installBridge({
  binding,
  requests,
  quiet,
  pushes,
  quietPushes,
  filePathChannel,
  accelerators,
}) {
  const globals = /** @type {Record<string, any>} */ (/** @type {unknown} */ (window))
  /** @type {(text: string) => void} */
  const post = globals[binding]
  delete globals[binding]
  if (window.top !== window) return null

  /** @param {string} name @param {unknown} [value] */
  const note = (name, value) => post(JSON.stringify([name, value]))
  try {
    const { bridge, deliver, transport } = buildBridge()
    // The main half takes it once; the page never sees it.
    Object.defineProperty(window, binding, {
      configurable: true,
      get() {
        delete globals[binding]
        return deliver
      },
    })
    Object.defineProperty(window, 'varova', { value: Object.freeze(bridge), enumerable: true })
    note('ready')
    reportWindow()
    keepKeys()
    keepWindow()
    return transport
  } catch (error) {
    note('failed', error instanceof Error ? error.stack : String(error))
    return null
  }

  function buildBridge() {
    /** @type {Map<number, { resolve: Heard, reject: Heard }>} */
    const pending = new Map()
    /** @type {Map<string, Set<{ hear: Heard }>>} */
    const subscriptions = new Map()
    let lastId = 0

    /** @param {string | undefined} channel @param {unknown[]} args @returns {Promise<any>} */
    const invoke = (channel, ...args) =>
      new Promise((resolve, reject) => {
        if (!channel?.startsWith('plm:')) throw new Error('CHANNEL_FORBIDDEN')
        // JSON knows no absent value, so the last ones stay away.
        while (args.length > 0 && args.at(-1) === undefined) args.pop()
        const id = ++lastId
        const text = JSON.stringify([id, channel, ...args])
        pending.set(id, { resolve, reject })
        post(text)
      })

    /** @param {string} channel @param {Heard} hear */
    const subscribe = (channel, hear) => {
      const subscription = { hear }
      const all = subscriptions.get(channel) ?? new Set()
      subscriptions.set(channel, all.add(subscription))
      return () => void all.delete(subscription)
    }

    /** @type {Record<string, Heard>} Members that shape what they send. */
    const shaped = {
      createFile: async (path, content) => invoke(requests.createFile, path, content ?? ''),
      log: async (level, message) => invoke(requests.log, level, String(message).slice(0, 4000)),
      mcpPromptGet: async (id, name, args) => invoke(requests.mcpPromptGet, id, name, args ?? {}),
      worktreeRemove: async (root, name, force) =>
        invoke(requests.worktreeRemove, root, name, Boolean(force)),
      dnaFeedback: async (kind, note, context) => invoke(requests.dnaFeedback, { kind, note, context }),
      dnaClear: async (scope, workspace) => invoke(requests.dnaClear, { scope, workspace }),
      aiComplete: async (asked, options) => {
        if (typeof asked !== 'string') return invoke(requests.aiComplete, asked)
        const reply = await invoke(requests.aiComplete, { prompt: asked, ...options })
        if (reply?.ok !== true) throw new Error(reply?.error || 'aiComplete failed')
        return typeof reply.text === 'string' ? reply.text : ''
      },
    }

    /** @type {Record<string, Heard>} */
    const bridge = {}
    for (const [member, channel] of Object.entries(requests))
      bridge[member] = shaped[member] ?? ((...args) => invoke(channel, ...args))
    for (const [member, channel] of Object.entries(pushes))
      bridge[member] = (hear) => subscribe(channel, hear)
    for (const [member, channel] of Object.entries(quiet))
      Object.defineProperty(bridge, member, {
        value: (/** @type {any[]} */ ...args) => invoke(channel, ...args),
      })
    for (const [member, channel] of Object.entries(quietPushes))
      Object.defineProperty(bridge, member, {
        value: (/** @type {Heard} */ hear) => subscribe(channel, hear),
      })

    // A file itself can't be sent. It waits under a number until the main half has fetched it.
    /** @type {Map<number, File>} */
    const files = new Map()
    const filePath = async (/** @type {File} */ file) => {
      const number = ++lastId
      files.set(number, file)
      try {
        return await invoke(filePathChannel, number)
      } finally {
        files.delete(number)
      }
    }
    Object.defineProperty(bridge, 'filePath', { value: filePath })

    /** @param {string} text Replies `[id, ok, value]` and pushes `[channel, value]`, in the order they were sent. */
    const deliver = (text) => {
      for (const [target, ...rest] of JSON.parse(text)) {
        if (typeof target === 'number') settle(target, rest[0], rest[1])
        else for (const { hear } of [...(subscriptions.get(target) ?? [])]) tell(hear, rest[0])
      }
    }
    /** @param {number} id @param {boolean} ok @param {any} value */
    const settle = (id, ok, value) => {
      const call = pending.get(id)
      pending.delete(id)
      if (ok) call?.resolve(value)
      else call?.reject(new Error(value))
    }
    return {
      bridge,
      deliver: Object.assign(deliver, { file: (/** @type {number} */ id) => files.get(id) }),
      transport: { invoke, subscribe },
    }
  }

  /** A listener that fails costs its own push, not those behind it. @param {Heard} hear @param {unknown} value */
  function tell(hear, value) {
    try {
      hear(value)
    } catch (error) {
      reportError(error)
    }
  }

  /** What the browser tells nobody else. */
  function reportWindow() {
    const tellFocus = () => note('focus', document.hasFocus())
    addEventListener('resize', () => note('resize'))
    addEventListener('focus', tellFocus)
    addEventListener('blur', tellFocus)
    tellFocus()
    // Without a reason to ask, the browser closes the window before anyone can keep it.
    addEventListener('beforeunload', (event) => event.preventDefault())
  }

  /** The menu's keys, and those that would open another window of the browser. The page's own use goes first. */
  function keepKeys() {
    last('keydown', (event) => {
      if (event.defaultPrevented) return
      const name = keyName(event)
      const wanted = accelerators.includes(name)
      if (wanted || BROWSER_KEYS.has(name)) event.preventDefault()
      if (wanted) note('menu', name)
    })
  }

  /** One window, one page: whatever leads elsewhere goes to the system's own browser. */
  function keepWindow() {
    window.open = (url = '') => {
      note('open', new URL(url, location.href).href)
      return null
    }
    /** @param {MouseEvent} event */
    const followLink = (event) => {
      const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
      if (event.defaultPrevented || event.button === 2 || !link?.href || link.hasAttribute('download')) return
      const elsewhere = link.target !== '' && link.target !== '_self'
      const asked = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
      if (!elsewhere && !asked && link.origin === location.origin) return
      event.preventDefault()
      note('open', link.href)
    }
    last('click', followLink)
    last('auxclick', followLink)
    last('contextmenu', (event) => {
      const editable = event.composedPath().some((node) => node instanceof HTMLElement && isField(node))
      if (!editable && !getSelection()?.toString()) event.preventDefault()
    })
    // A file that misses its target would take the place of the page.
    last('dragover', (event) => {
      if (event.defaultPrevented) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }

  /** @param {HTMLElement} node */
  function isField(node) {
    return node.isContentEditable || node instanceof HTMLInputElement || node instanceof HTMLTextAreaElement
  }
}
