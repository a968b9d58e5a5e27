/*
 * Computes a file's digest from a stream of pieces, so that even a file at the cap is not held in
 * memory whole. The path goes through findInputFile first, which refuses a missing, oversized or
 * unapproved file before a byte is read. The digest is then set against the one the caller
 * expects, if any, and a mismatch is still an ok answer that tells so in its text.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { basename } from 'node:path'
import { formatBytes } from '../../../../../shared/base/formatBytes.ts'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { asString } from '../../../toolkit/args.ts'
import { fail, ok, type ToolExecutor } from '../../../toolkit/context.ts'
import { findInputFile } from '../../input.ts'

const HASH_FILE_MAX_BYTES = 512 * 1024 * 1024
/** Enough to be read fast, and hashed in about a millisecond. */
const PIECE = 1024 * 1024
const ECHO = 64

export const hashFile: ToolExecutor = async (args, ctx) => {
  const found = await findInputFile(args.path, ctx, {
    tool: 'hash_file',
    cap: HASH_FILE_MAX_BYTES,
    tooLarge: (size, cap) => `file too large to hash (${size}; cap ${cap}).`,
  })
  if (found.refused) return found.refused
  const { path } = found
  const algorithm = asString(args.algorithm) || 'sha256'
  const hash = createHash(algorithm)
  let size = 0
  try {
    for await (const piece of createReadStream(path, { highWaterMark: PIECE, signal: ctx.signal })) {
      hash.update(piece)
      // Counted from the bytes that were hashed, so the size told belongs to the digest even when
      // the file has changed since its stat.
      size += piece.length
    }
  } catch (error) {
    return fail(`read failed: ${messageOf(error)}`)
  }
  const digest = hash.digest('hex')
  const expected = asString(args.compare).trim().toLowerCase()
  return ok(
    [
      `${algorithm}: ${digest}`,
      `${basename(path)} — ${formatBytes(size)}`,
      ...(expected === '' ? [] : [`compare: ${verdict(digest, expected)}`]),
    ].join('\n'),
  )
}

function verdict(digest: string, expected: string): string {
  // A prefix makes the whole value ignored, not a mismatch: "sha256:ab12" has letters beyond f.
  if (!/^[\da-f]+$/.test(expected)) return 'ignored — the expected digest must be a hex string'
  if (expected === digest) return 'MATCH ✓'
  return `MISMATCH ✗ (expected ${expected.slice(0, ECHO)}${expected.length > ECHO ? '…' : ''})`
}
