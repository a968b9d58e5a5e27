import { execSync } from 'node:child_process'

/** How large a visitor's picture is, as text; null when there is none. */
export function sizeOf(name) {
  try {
    return execSync(`wc -c < pictures/${name}`, { encoding: 'utf8', stdio: 'pipe' }).trim()
  } catch {
    return null
  }
}
