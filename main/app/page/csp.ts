import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** What the page may load. The scripts are missing here: they depend on the build. */
const RENDERER_CSP = [
  "default-src 'self' varova: blob: data:",
  "style-src 'self' varova: 'unsafe-inline'",
  "img-src 'self' varova: data: blob:",
  "media-src 'self' varova: blob: data:",
  "font-src 'self' varova: data:",
  "connect-src 'self' varova: http://127.0.0.1:* ws://127.0.0.1:* http://localhost:* ws://localhost:*",
  "worker-src 'self' varova: blob:",
  "frame-src 'self' varova: http://127.0.0.1:* http://localhost:* https:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
]

/** The whole policy of the page in this folder. */
export function rendererPolicy(folder: string): string {
  const [defaults, ...others] = RENDERER_CSP
  return [defaults, rendererScriptSrc(folder), ...others].join('; ')
}

/** Inline scripts run by their hash alone. A build that tells of none gets the strictest rule. */
export function rendererScriptSrc(folder: string): string {
  const hashes = sidecarHashes(folder)
  const quoted = hashes.length > 0 ? hashes : metaHashes(folder)
  const scripts = "script-src 'self' varova:"
  return quoted.length > 0 ? `${scripts} ${quoted.join(' ')} blob: 'wasm-unsafe-eval'` : scripts
}

function sidecarHashes(folder: string): string[] {
  try {
    const sidecar: Record<string, unknown> = JSON.parse(readFileSync(join(folder, 'csp-hashes.json'), 'utf8'))
    return [sidecar.entryHash, sidecar.bootHash]
      .filter((hash) => typeof hash === 'string' && hash.startsWith('sha256-'))
      .map((hash) => `'${hash}'`)
  } catch {
    return []
  }
}

const POLICY_META = /<meta\b[^>]*http-equiv\s*=\s*["']?content-security-policy\b[^>]*>/i
const CONTENT = /\bcontent\s*=\s*(?:"([^"]*)"|'([^']*)')/i

function metaHashes(folder: string): string[] {
  try {
    const meta = readFileSync(join(folder, 'index.html'), 'utf8').match(POLICY_META)?.[0] ?? ''
    const content = meta.match(CONTENT)
    return (content?.[1] ?? content?.[2] ?? '').match(/'sha256-[^']*'/g) ?? []
  } catch {
    return []
  }
}
