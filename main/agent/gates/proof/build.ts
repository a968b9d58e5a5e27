/*
 * Turns the evidence of a run into a signed package and writes it to disk as JSON. The touched
 * files are hashed as they stand at the time of the call, the texts are masked and cut to size,
 * and only then is the whole signed. The bytes to sign come from signedBytes, which the verifier
 * calls too; a change to it affects packages that are already saved.
 */
import { type KeyObject, randomUUID, sign } from 'node:crypto'
import { basename, join, relative, resolve } from 'node:path'
import { mapLimited } from '../../../../shared/base/async.ts'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { platform } from '../../../platform/index.ts'
import { canonicalJson } from '../../../services/canonicalJson.ts'
import { writeAtomic } from '../../../services/files/atomicWrite.ts'
import { jsonText } from '../../../services/files/jsonStore.ts'
import { redactText } from '../../../services/log/redact.ts'
import { hashFile } from './hash.ts'
import { keyIdOf, publicKeyB64Of } from './key.ts'
import {
  PROOF_FORMAT,
  type ProofEvidence,
  type ProofFile,
  type ProofPackage,
  type ProofSignature,
} from './package.ts'

export interface ProofInput extends ProofEvidence, Pick<ProofPackage, 'durationMs' | 'verdict' | 'gates'> {
  workspace: string
  /** By absolute path; empty for a file that the run has made. */
  beforeHashes: ReadonlyMap<string, string>
  /** Absolute paths. */
  touchedFiles: readonly string[]
}

const MAX_TEXT = 400
/**
 * The last ones are kept: of 75 commands the package holds the 16th to the 75th.
 */
const MAX_COMMANDS = 60

/** Seals what a run has done. Whoever changes a character of it later breaks the signature. */
export async function buildProofPackage(input: ProofInput, key: KeyObject): Promise<ProofPackage> {
  const workspace = resolve(input.workspace)
  const files = await fingerprintsOf(workspace, input)
  // People paste these packages into their reviews.
  const { task, model, commands, tests, mutation, fakeTests, claimAudit, critic } = withoutSecrets({
    task: input.task,
    model: input.model,
    commands: input.commands,
    tests: input.tests,
    mutation: input.mutation,
    fakeTests: input.fakeTests,
    claimAudit: input.claimAudit,
    critic: input.critic,
  })
  // Masking has to come before the cuts to MAX_TEXT, since half a secret might no longer be
  // recognised. A member added after signing would make the signature fail.
  const unsigned = {
    format: PROOF_FORMAT,
    version: 2,
    id: randomUUID(),
    createdAt: new Date().toISOString(),
    durationMs: Math.max(0, Math.round(input.durationMs)),
    task: {
      kind: task.kind,
      ...(task.goal && { goal: task.goal.slice(0, MAX_TEXT) }),
      prompt: task.prompt.slice(0, MAX_TEXT),
    },
    model,
    workspaceName: basename(workspace),
    verdict: input.verdict,
    fingerprint: { algorithm: 'sha256', files },
    commands: commands.slice(-MAX_COMMANDS).map(({ command, exitCode, outputTail = '' }) => ({
      command: command.slice(0, MAX_TEXT),
      exitCode,
      outputTail: outputTail.slice(0, MAX_TEXT),
    })),
    tests,
    mutation,
    fakeTests,
    claimAudit,
    critic,
    gates: input.gates,
  } as const
  return { ...unsigned, signature: signatureOf(unsigned, key) }
}

/** What is signed: the whole package but its signature, in the one form that does not depend on blanks and order. */
export const signedBytes = (proof: object): Buffer =>
  Buffer.from(canonicalJson({ ...proof, signature: null }))

function signatureOf(unsigned: object, key: KeyObject): ProofSignature {
  const publicKey = publicKeyB64Of(key)
  // Ed25519 takes no separate digest, hence the null. The public key travels along, so the
  // signature can be checked without this machine's key file.
  const sig = sign(null, signedBytes(unsigned), key).toString('base64')
  return { alg: 'ed25519', keyId: keyIdOf(publicKey), publicKey, sig }
}

const MAX_FILES = 200
const AT_ONCE = 8

function fingerprintsOf(
  workspace: string,
  { touchedFiles, beforeHashes }: Pick<ProofInput, 'touchedFiles' | 'beforeHashes'>,
): Promise<ProofFile[]> {
  // The set drops repeats before the cut and keeps the order of first mention. Files past the
  // limit get no fingerprint.
  const paths = [...new Set(touchedFiles)].slice(0, MAX_FILES)
  return mapLimited(paths, AT_ONCE, async (path) => {
    // The empty text of a file that the run has made becomes null here, which ?? would not do. A
    // path without an entry ends the same way.
    const shaBefore = beforeHashes.get(path) || null
    const now = await hashFile(path)
    return {
      path: relative(workspace, path).replaceAll('\\', '/'),
      status: statusOf(shaBefore, now?.sha),
      shaBefore,
      shaAfter: now?.sha ?? null,
      bytesAfter: now?.bytes ?? null,
    }
  })
}

/**
 * The order of the tests matters: a file made and deleted within the run has neither hash and
 * counts as missing, not as added.
 */
function statusOf(before: string | null, after: string | undefined): ProofFile['status'] {
  if (!after) return 'missing-at-verify'
  if (!before) return 'added'
  return before === after ? 'unchanged' : 'modified'
}

/** The same value with every text in it masked. */
function withoutSecrets<T>(value: T): T {
  const masked = (part: unknown): unknown => {
    if (typeof part === 'string') return redactText(part).text
    if (Array.isArray(part)) return part.map(masked)
    if (!isRecord(part)) return part
    return Object.fromEntries(Object.entries(part).map(([name, member]) => [name, masked(member)]))
  }
  return masked(value) as T
}

export const proofFileName = ({ id }: Pick<ProofPackage, 'id'>): string =>
  `varova-proof-${id.slice(0, 8)}.json`

/** Where this machine keeps its proofs. */
export const proofsFolder = (): string => join(platform().paths.userData(), 'proofs')

/** Returns the path of the file. */
export async function saveProofPackage(proof: ProofPackage, folder: string): Promise<string> {
  const path = join(folder, proofFileName(proof))
  // The layout of this text does not matter to the signature, because a check brings the parsed
  // package into canonical form again.
  await writeAtomic(path, jsonText(proof))
  return path
}
