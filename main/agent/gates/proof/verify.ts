/*
 * Checks a package and sums the result up in one verdict and one sentence. The signature comes
 * first, and when it fails nothing more is looked at. Then the listed files are hashed in the
 * workspace, and a test command may be run again; judged weighs both, with drift ahead of a failed
 * re-run. Who vouches for the key is graded apart from the verdict, so a package whose key nobody
 * vouches for can still be valid.
 */
import { createHmac, timingSafeEqual, verify } from 'node:crypto'
import { join, resolve } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { textIn } from '../../../../shared/base/text.ts'
import { runCaptured } from '../../../services/shell/captured.ts'
import { signedBytes } from './build.ts'
import { hashFile } from './hash.ts'
import { keyIdOf, publicKeyFrom } from './key.ts'
import { findTrustedPublicKeys } from './trust.ts'

export interface ProofVerification {
  signatureValid: boolean
  /** Who vouches for the key. */
  authenticity: 'release' | 'trusted' | 'embedded-only' | 'legacy-hmac' | 'unknown'
  /**
   * Empty when the signature record holds no public key as text.
   */
  keyId: string
  filesChecked: number
  filesMatching: number
  drift: { path: string; expected: string | null; actual: string | null }[]
  rerun: { command: string; exitCode: number; matchesRecorded: boolean } | null
  verdict: 'valid' | 'signature-invalid' | 'drifted' | 'rerun-mismatch'
  /** One sentence for the user. */
  detail: string
}

export interface VerifyOptions {
  /** Without it only the signature is looked at. */
  workspace?: string
  /**
   * Run only with a workspace, and only if the package records a test run that ended with 0.
   */
  rerunTestCommand?: string | undefined
  /** For packages from before every one carried its public key. */
  legacyHmacKey?: string | undefined
}

/**
 * Whether a package is as it was signed, and the files still as they were then. It may come from anywhere and hold
 * anything: a valid signature only says that its own key has signed it.
 */
export async function verifyProofPackage(
  proof: Readonly<Record<string, unknown>>,
  { workspace, rerunTestCommand, legacyHmacKey }: VerifyOptions = {},
): Promise<ProofVerification> {
  const signature = isRecord(proof.signature) ? proof.signature : {}
  // The signature does not cover its own record: only the key itself says which one it is.
  const keyId = typeof signature.publicKey === 'string' ? keyIdOf(signature.publicKey) : ''
  const authenticity = authenticityOf(proof, signature, legacyHmacKey)
  const base = { keyId, authenticity, filesChecked: 0, filesMatching: 0, drift: [], rerun: null }
  if (authenticity === 'unknown')
    return { ...base, signatureValid: false, verdict: 'signature-invalid', detail: INVALID }

  const files = workspace ? await compareFiles(proof, workspace) : base
  const command = rerunTestCommand?.trim()
  // The command is the caller's, not one that the package names. It runs even if files have
  // drifted, although drift then decides the verdict.
  const rerun = command && workspace && recordsGreenRun(proof) ? await runAgain(command, workspace) : null
  const checked = { ...base, ...files, rerun, signatureValid: true }
  return { ...checked, ...judged(checked) }
}

const INVALID =
  'SIGNATURE INVALID — the package was edited after signing, or its key/alg is not verifiable here (legacy hmac packages need --legacy-key).'

type Members = Readonly<Record<string, unknown>>

function authenticityOf(
  proof: Members,
  { alg, publicKey, sig, mac }: Members,
  legacyKey: string | undefined,
): ProofVerification['authenticity'] {
  try {
    if (alg === 'ed25519' && typeof publicKey === 'string' && typeof sig === 'string') {
      // signedBytes sets the signature member to null, as it did at signing, so an unchanged
      // package yields the same bytes. A key that can't be read throws and ends as 'unknown'.
      const isSigned = verify(null, signedBytes(proof), publicKeyFrom(publicKey), Buffer.from(sig, 'base64'))
      return isSigned ? gradeOf(publicKey) : 'unknown'
    }
    // Without the caller's key such a package can't be checked and falls through to 'unknown'.
    if (alg === 'hmac-sha256' && typeof mac === 'string' && legacyKey) {
      const expected = createHmac('sha256', legacyKey).update(signedBytes(proof)).digest('hex')
      return isSame(mac, expected) ? 'legacy-hmac' : 'unknown'
    }
  } catch {
    // Neither key nor signature can be read.
  }
  return 'unknown'
}

function gradeOf(publicKey: string): ProofVerification['authenticity'] {
  // Keys are compared as text, which works for a PEM anchor because it has been turned into the
  // base64 of its DER form. When several sources vouch for one key, the release key decides the
  // grade.
  const vouchers = findTrustedPublicKeys().filter(({ b64 }) => b64 === publicKey)
  if (vouchers.length === 0) return 'embedded-only'
  return vouchers.some(({ origin }) => origin === 'varova release key') ? 'release' : 'trusted'
}

function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)]
  // timingSafeEqual throws on buffers of unequal length, so the lengths are compared first.
  return a.length === b.length && timingSafeEqual(a, b)
}

async function compareFiles(proof: Members, workspace: string) {
  // A fingerprint of the wrong shape gives an empty list, hence 0 files checked and no drift.
  const listed = isRecord(proof.fingerprint) ? recordsOf(proof.fingerprint.files) : []
  // A file already gone when the package was made has no hash to hold against the tree, so it is
  // left out of both counts.
  const files = listed.filter(({ status }) => status !== 'missing-at-verify')
  const drift: ProofVerification['drift'] = []
  for (const file of files) {
    const path = textIn(file.path)
    const expected = textIn(file.shaAfter) || null
    const actual = (await hashFile(join(resolve(workspace), path)))?.sha ?? null
    // A file that can't be hashed counts as drifted even if no hash was recorded; without the
    // first test null would equal null and pass as a match.
    if (actual === null || actual !== expected) drift.push({ path, expected, actual })
  }
  return { filesChecked: files.length, filesMatching: files.length - drift.length, drift }
}

const recordsGreenRun = ({ tests }: Members): boolean =>
  isRecord(tests) && recordsOf(tests.runs).some(({ exitCode }) => exitCode === 0)

const RERUN_MS = 120_000

async function runAgain(command: string, workspace: string) {
  const { exitCode } = await runCaptured(command, workspace, RERUN_MS)
  // The exit code alone counts; the output is not compared.
  return { command, exitCode, matchesRecorded: exitCode === 0 }
}

type Checked = Omit<ProofVerification, 'verdict' | 'detail'>

/** The first that fits holds. */
function judged(checked: Checked): Pick<ProofVerification, 'verdict' | 'detail'> {
  const { drift, filesChecked, filesMatching, rerun } = checked
  const key = keyNote(checked)
  if (drift.length > 0) {
    // At most four names go into the sentence, while the count covers all: 6 drifted of 9 reads
    // 6/9 with four paths.
    const names = drift.slice(0, 4).map(({ path }) => path)
    const detail = `SIGNATURE VALID (${key}), TREE DRIFTED: ${drift.length}/${filesChecked} file(s) no longer match the proof (${names.join(', ')}). The workspace moved on after the run.`
    return { verdict: 'drifted', detail }
  }
  if (rerun && !rerun.matchesRecorded) {
    const detail = `SIGNATURE VALID (${key}), RE-RUN FAILED: "${rerun.command}" exited ${rerun.exitCode} but the proof records a green run. The result is not reproducible.`
    return { verdict: 'rerun-mismatch', detail }
  }
  const files =
    filesChecked > 0 ? `, ${filesMatching}/${filesChecked} fingerprints match the current tree` : ''
  const again = rerun ? `, re-run "${rerun.command}" exit ${rerun.exitCode} (matches record)` : ''
  return { verdict: 'valid', detail: `PROOF VALID: Ed25519 signature OK (${key})${files}${again}.` }
}

function keyNote({ authenticity, keyId }: Checked): string {
  switch (authenticity) {
    case 'release':
      return 'key = Varova release key (authentic)'
    case 'trusted':
      return 'key = user-trusted key'
    case 'legacy-hmac':
      return 'legacy local HMAC key (authenticity is machine-local)'
    // This serves 'embedded-only', as a package graded 'unknown' has been answered before judged
    // is called.
    default:
      return `key ${keyId || '?'} is embedded in the package — internally consistent, NOT a known release key (self-hosted install)`
  }
}

/**
 * Drops entries that are no records, so callers can take members from each one without a throw.
 */
const recordsOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
