/*
 * Checks a proof package from the command line and prints a report on it. The file is found and
 * parsed first, and must carry the expected format; the verifier then judges it against a
 * workspace, and its result becomes the lines of the report. The exit status is 2 when no file is
 * named, 1 when the package cannot be read or its verdict is not "valid", and 0 otherwise.
 */
import { existsSync, readFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import { visibleText } from '../../../shared/base/visibleText.ts'
import { proofsFolder } from '../../agent/gates/proof/build.ts'
import { PROOF_FORMAT } from '../../agent/gates/proof/package.ts'
import { type ProofVerification, verifyProofPackage } from '../../agent/gates/proof/verify.ts'
import { amber, green, red } from './colours.ts'

const USAGE = `Usage: varova verify <varova-proof-*.json> [--rerun] [--workspace dir] [--legacy-key hex]

  Verifies a proof package: Ed25519 signature (public key is embedded in
  the package — verification works on ANY machine with NO key material),
  authenticity grading (release key / trust store / self-hosted), sha256
  fingerprints of the touched files against the CURRENT tree, and — with
  --rerun — a clean re-run of the recorded test command (exit must match).
`

type Proof = Readonly<Record<string, unknown>>

/** Checks a proof package, and answers with 0 only when all of it holds. */
export async function verifyProof([, ...args]: readonly string[]): Promise<number> {
  const file = args.find((arg) => !arg.startsWith('--'))
  if (!file) {
    process.stderr.write(USAGE)
    return 2
  }
  const proof = readProof(file)
  // A string here is the reason why there is no package; a package is a record.
  if (typeof proof === 'string') {
    // The reason may quote the file name or its content, so it passes through visibleText before
    // the colour codes are added.
    process.stderr.write(`${red(visibleText(proof))}\n`)
    return 1
  }
  // Without --workspace the current folder is compared. The recorded command is handed over just
  // when --rerun is given; otherwise the verifier gets undefined.
  const result = await verifyProofPackage(proof, {
    workspace: resolve(optionIn(args, '--workspace') ?? '.'),
    rerunTestCommand: args.includes('--rerun') ? lastTestOf(proof) : undefined,
    legacyHmacKey: optionIn(args, '--legacy-key'),
  })
  process.stdout.write(`${report(file, proof, result).join('\n')}\n`)
  return result.verdict === 'valid' ? 0 : 1
}

/** The package, or why there is none. */
function readProof(file: string): Proof | string {
  // Reading and parsing share one catch, so a missing file and broken JSON both come back as a
  // reason instead of an exception.
  try {
    const proof: unknown = JSON.parse(readFileSync(placeOf(file), 'utf8'))
    return isRecord(proof) && proof.format === PROOF_FORMAT
      ? proof
      : `not a Varova proof package (format !== "${PROOF_FORMAT}")`
  } catch (error) {
    return `cannot read proof file: ${messageOf(error)}`
  }
}

/** A run tells the user the name alone, and keeps the package in a folder of its own. */
function placeOf(file: string): string {
  const kept = join(proofsFolder(), basename(file))
  // The kept package is used just for a bare name that does not exist in the current folder. So
  // "p.json" may lead to the proofs folder, while "./p.json" is taken as it stands.
  return file === basename(file) && !existsSync(file) && existsSync(kept) ? kept : file
}

/**
 * An option that is absent, or that is the last word, gives undefined, and the caller's default
 * applies.
 */
const optionIn = (args: readonly string[], option: string): string | undefined =>
  args.includes(option) ? args[args.indexOf(option) + 1] : undefined

function lastTestOf({ tests }: Proof): string {
  // The package is unchecked JSON at this point, so each level is tested before it is read. Any
  // other shape, or an empty list of runs, leads to an empty command.
  const last: unknown = isRecord(tests) && Array.isArray(tests.runs) ? tests.runs.at(-1) : null
  return isRecord(last) ? trimmedText(last.command) : ''
}

/** The package may come from anywhere: nothing in it may steer the terminal. */
function report(file: string, proof: Proof, result: ProofVerification): string[] {
  const { signatureValid, authenticity, keyId, filesChecked, filesMatching, drift, rerun, detail } = result
  // The grade is cleaned before it joins the green word, whose colour codes must reach the
  // terminal intact.
  const grade = visibleText(` (${authenticity}, key ${keyId})`)
  const lines = [
    visibleText(`proof: ${basename(file)} (id ${proof.id})`),
    visibleText(`verdict at run time: ${proof.verdict}`),
    `signature: ${signatureValid ? green('VALID') + grade : red('INVALID')}`,
  ]
  if (filesChecked > 0) lines.push(`fingerprints: ${filesMatching}/${filesChecked} match the current tree`)
  // At most five changed files are named; the count above covers them all.
  for (const { path } of drift.slice(0, 5))
    lines.push(`  ${amber('~')} ${visibleText(path)} — tree moved on after the run`)
  if (rerun) {
    const outcome = rerun.matchesRecorded ? green('reproducible') : red('NOT reproducible')
    lines.push(`re-run "${visibleText(rerun.command)}": exit ${rerun.exitCode} — ${outcome}`)
  }
  return [...lines, '', visibleText(detail)]
}
