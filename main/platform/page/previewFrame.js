// Goes into the window's page as text, behind the bridge.

/**
 * Defines `<preview-frame>`: a page of somebody else's, in a process of its own and without the bridge. What the
 * browser alone knows of it comes from the main half, which finds the frame by its number.
 * @param {{
 *   invoke(channel: string, ...args: unknown[]): Promise<any>
 *   subscribe(channel: string, hear: (message: any) => void): unknown
 * }} transport
 * @param {{ asked: string, told: string }} channels
 */
export function definePreviewFrame({ invoke, subscribe }, { asked, told }) {
  /** @type {Map<number, PreviewFrame>} */
  const shown = new Map()
  let lastId = 0

  class PreviewFrame extends HTMLElement {
    static observedAttributes = ['src']

    #id = ++lastId
    #root = this.attachShadow({ mode: 'closed', delegatesFocus: true })
    /** @type {HTMLIFrameElement | null} */
    #frame = null
    #changes = 0

    get src() {
      return this.getAttribute('src') ?? ''
    }
    set src(url) {
      this.setAttribute('src', url)
    }

    connectedCallback() {
      shown.set(this.#id, this)
      if (this.src) void this.#load(this.src)
    }
    disconnectedCallback() {
      shown.delete(this.#id)
      this.#frame?.remove()
      this.#frame = null
      this.#changes++
    }
    /** @param {string} _name @param {string | null} _old @param {string | null} url */
    attributeChangedCallback(_name, _old, url) {
      if (url && this.isConnected) void this.#load(url)
    }

    async reload() {
      const anew = await invoke(asked, this.#id, 'reload')
      if (anew) await this.#load(anew)
    }
    /** @returns {Promise<string>} */
    address() {
      return invoke(asked, this.#id, 'address')
    }
    /** @returns {Promise<number>} */
    bodyLength() {
      return invoke(asked, this.#id, 'bodyLength')
    }
    /**
     * To the page inside, also from a frame within it.
     * @override @param {FocusOptions} [options]
     */
    focus(options) {
      this.#frame?.blur()
      this.#frame?.focus(options)
    }

    /** @param {string} url */
    async #load(url) {
      const change = ++this.#changes
      this.#tell('loading')
      const address = await invoke(asked, this.#id, 'open', url, this.#frame === null)
      if (change !== this.#changes) return
      if (!address) return this.#tell('failed', { code: -20, text: 'ERR_BLOCKED_BY_CLIENT', mainFrame: true })
      const frame = this.#frame ?? this.#makeFrame()
      // Nobody is asked for camera and microphone here, so only the user's own pages get them.
      frame.allow = `fullscreen; clipboard-write${isLocal(address) ? '; camera; microphone' : ''}`
      frame.src = address
      if (!this.#frame) this.#root.append(frame)
      this.#frame = frame
    }

    #makeFrame() {
      const frame = document.createElement('iframe')
      frame.setAttribute('data-preview', String(this.#id))
      // Without "allow-top-navigation": the program stays where it is.
      frame.setAttribute(
        'sandbox',
        'allow-scripts allow-same-origin allow-forms allow-modals allow-popups allow-downloads',
      )
      frame.style.cssText =
        'background: white; block-size: 100%; border: 0; display: block; inline-size: 100%'
      return frame
    }

    /** @param {string} name @param {any} [detail] */
    hear(name, detail) {
      if (name === 'key') this.#press(detail)
      else if (name === 'reload') this.#reloadInPlace()
      else this.#tell(name, detail)
    }

    /** A frame inside the page that has the focus would take it along, and the next key would reload the program. */
    #reloadInPlace() {
      this.focus()
      void this.reload()
    }

    /** What the page inside has no use for, as if it had been pressed out here. @param {KeyboardEventInit} key */
    #press(key) {
      this.dispatchEvent(
        new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true, composed: true }),
      )
    }

    /** @param {string} name @param {unknown} [detail] */
    #tell(name, detail) {
      this.dispatchEvent(new CustomEvent(name, { detail }))
    }
  }

  subscribe(told, ([id, name, detail]) => shown.get(id)?.hear(name, detail))
  customElements.define('preview-frame', PreviewFrame)
}

/** @param {string} address */
const isLocal = (address) => ['127.0.0.1', 'localhost'].includes(new URL(address).hostname)
