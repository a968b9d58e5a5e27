import { realpath } from 'node:fs/promises'
import { looksLikeSecretFile } from '../../../shared/workspace/secretFiles.ts'
import { isInside } from '../../services/files/roots.ts'
import type { ToolContext } from './context.ts'
import { isInsideWorkspace, realWorkspace } from './paths.ts'

/**
 * Whether a tool may show the real contents of a file. Asks only for credentials outside the workspace.
 * After a no, show the text through `maskSecretValues`, or not at all.
 */
export async function approveReadPath(path: string, ctx: ToolContext, tool: string): Promise<boolean> {
  const secret = ctx.fullAccess ? null : await foreignSecret(path, ctx)
  if (secret === null) return true
  return ctx.approve({
    kind: 'escape',
    title: 'Read a secret file outside the workspace',
    detail: `${tool}: ${secret} — approve to read real values; deny keeps them masked.`,
    payload: { path: secret },
  })
}

/** The credentials file outside the workspace that a path means, itself or through links; null when it is none. */
export async function foreignSecret(
  path: string,
  ctx: Pick<ToolContext, 'workspace'>,
): Promise<string | null> {
  if (looksLikeSecretFile(path) && !isInsideWorkspace(path, ctx)) return path
  const real = await realpath(path).catch(() => null)
  if (real === null || !looksLikeSecretFile(real)) return null
  return isInside(await realWorkspace(ctx), real) ? null : real
}

const MASK = '••••••MASKED'

const KEY_BLOCK_BEGIN = /-----BEGIN [A-Z ]*PRIVATE KEY-----/
const KEY_BLOCK_END = /-----END [A-Z ]*PRIVATE KEY-----/

/** Hides the values of a credentials file. Lines keep their number and order. */
export function maskSecretValues(text: string): string {
  let inKeyBlock = false
  let awaitsPassword = false
  const maskLine = (line: string) => {
    if (inKeyBlock) {
      inKeyBlock = !KEY_BLOCK_END.test(line)
      return inKeyBlock ? MASK : line
    }
    // A key may also stand in a quoted value of several lines, behind its name.
    inKeyBlock = KEY_BLOCK_BEGIN.test(line) && !KEY_BLOCK_END.test(line)
    if (line.startsWith('-----BEGIN ') && KEY_BLOCK_BEGIN.test(line))
      return '-----BEGIN PRIVATE KEY (MASKED)-----'
    const wasAwaited = awaitsPassword
    awaitsPassword = NETRC_OPEN_PASSWORD.test(line)
    return wasAwaited ? line.replace(/\S+/, MASK) : maskValues(line)
  }
  return text
    .split('\n')
    .map((line) => (line.endsWith('\r') ? `${maskLine(line.slice(0, -1))}\r` : maskLine(line)))
    .join('\n')
}

/** `KEY=value`, also behind `export`, and with the addresses that `.npmrc` has for keys. */
const ASSIGNMENT = /^(\s*(?:export\s+)?[^\s="'#][^\s="']*\s*=\s*)([^\s#].*)$/s
const SECRET_KEY = /key|token|secret|password|passwd|pwd|credential|private|auth|dsn|uri|url/i
const SECRET_MEMBER =
  /("(?=[^"]*(?:key|token|secret|password|passwd|credential))[^"]*"\s*:\s*")(?:\\.|[^"\\])*(?=")/gi
/** `.netrc` may have the value on the next line. */
const NETRC_OPEN_PASSWORD = /^\s*(?:(?:machine|login|account)\s+\S+\s+|default\s+)*password\s*$/
/** The words that a line of `.netrc` begins with. */
const NETRC = /^\s*(?:machine|default|login|account|password)\s/
const NETRC_PASSWORD = /(\bpassword\s+)(?:"(?:\\.|[^"\\])*"|\S+)/g

function maskValues(line: string): string {
  const [, key] = ASSIGNMENT.exec(line) ?? []
  if (key !== undefined) return SECRET_KEY.test(key) ? key + MASK : line
  if (NETRC.test(line)) return line.replace(NETRC_PASSWORD, `$1${MASK}`)
  return line.replace(SECRET_MEMBER, `$1${MASK}`)
}
