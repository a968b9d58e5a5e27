import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'

/**
 * What the page itself may load. The program sends a policy of its own; where the two differ, the stricter holds.
 * @param {string} hash
 */
const policy = (hash) =>
  [
    "default-src 'self'",
    `script-src 'self' '${hash}' blob: 'wasm-unsafe-eval'`,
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
 * Puts the boot guard into the page's head. A built page also gets its policy there, and tells the program in
 * `csp-hashes.json` which inline script belongs to it.
 * @returns {import('vite').Plugin}
 */
export function bootGuard() {
  const script = readFileSync(new URL('../src/boot/bootGuard.js', import.meta.url), 'utf8')
  const hash = `sha256-${createHash('sha256').update(script).digest('base64')}`
  let building = false
  return {
    name: 'boot-guard',
    configResolved(config) {
      building = config.command === 'build'
    },
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        // As text: the program may have to read the policy, which Vite would write with escapes.
        const meta = `<meta http-equiv="Content-Security-Policy" content="${policy(hash)}" />`
        const guard = `<script data-plm-boot>${script}</script>`
        return html.replace('<head>', () => `<head>\n    ${building ? `${meta}\n    ` : ''}${guard}`)
      },
    },
    generateBundle() {
      const source = JSON.stringify({ entryHash: '', bootHash: hash })
      this.emitFile({ type: 'asset', fileName: 'csp-hashes.json', source })
    },
  }
}
