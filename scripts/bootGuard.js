import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'

/** Marks the inline scripts that Vite adds while the page is being worked on. */
const NONCE = 'vite'

/**
 * What the page itself may load. The program sends a policy of its own; where the two differ, the stricter holds.
 * @param {string} inline
 */
const policy = (inline) =>
  [
    "default-src 'self'",
    `script-src 'self' '${inline}' blob: 'wasm-unsafe-eval'`,
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "font-src 'self' data:",
    "connect-src 'self' blob: data:",
    // The live preview shows other servers in a frame.
    "frame-src 'self' blob: http://127.0.0.1:* http://localhost:* https:",
    "media-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
  ].join('; ')

/**
 * Puts the page's policy and the boot guard into its head, and the styles behind the boot screen, which need not wait
 * for them. `csp-hashes.json` tells the program which inline script belongs to the built page.
 * @returns {import('vite').Plugin}
 */
export function bootGuard() {
  const script = readFileSync(new URL('../src/boot/bootGuard.js', import.meta.url), 'utf8')
  const hash = `sha256-${createHash('sha256').update(script).digest('base64')}`
  let inline = hash
  return {
    name: 'boot-guard',
    config(_config, { command }) {
      if (command === 'build') return
      inline = `nonce-${NONCE}`
      return { html: { cspNonce: NONCE } }
    },
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        // As text: the program may have to read the policy, which Vite would write with escapes.
        const meta = `<meta http-equiv="Content-Security-Policy" content="${policy(inline)}" />`
        const guard = `<script data-plm-boot>${script}</script>`
        const styles = html.match(/<link rel="stylesheet".*>/)?.[0] ?? ''
        return html
          .replace('<head>', () => `<head>\n    ${meta}\n    ${guard}`)
          .replace(styles, '')
          .replace('</body>', () => `  ${styles}\n  </body>`)
      },
    },
    generateBundle() {
      const source = JSON.stringify({ entryHash: '', bootHash: hash })
      this.emitFile({ type: 'asset', fileName: 'csp-hashes.json', source })
    },
  }
}
