/*
 * Compares building a signed proof package over many touched files with one `sha256sum` process on
 * the same files. Files and key are made once, before the clock starts, and both sides are timed
 * in turn in every round. The medians go into a single row.
 */
import { execFileSync } from 'node:child_process'
import { generateKeyPairSync, randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildProofPackage } from '../../main/agent/gates/proof/build.ts'

/**
 * With the size below this makes 200 * 20,000 bytes, or 4 MB to hash.
 */
const FILES = 200
const FILE_BYTES = 20_000
const ROUNDS = 11

/** A run that has changed many files is sealed, beside the program that does nothing but hash them. */
export default async function proof() {
  const workspace = mkdtempSync(join(tmpdir(), 'bench-proof-'))
  try {
    const touchedFiles = Array.from({ length: FILES }, (_, n) => join(workspace, `${n}.ts`))
    for (const file of touchedFiles) writeFileSync(file, randomBytes(FILE_BYTES))
    const { privateKey } = generateKeyPairSync('ed25519')
    const run = { ...NOTHING, workspace, touchedFiles }

    const times = { ours: [] as number[], bare: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      const start = performance.now()
      await buildProofPackage(run, privateKey)
      const sealed = performance.now()
      // One process takes all the paths, so its start counts once a round. The call blocks until
      // it ends, which makes the next reading its end.
      execFileSync('sha256sum', touchedFiles)
      times.ours.push(sealed - start)
      times.bare.push(performance.now() - sealed)
    }
    // Sorts in place and by number, as the default order would put 10 before 9. Of 11 times, index
    // 11 >> 1 = 5 is the middle one.
    const median = (all: number[]) => all.sort((a, b) => a - b)[ROUNDS >> 1] ?? 0
    const against = `sha256sum on them: ${median(times.bare).toFixed(1)} ms`
    return [{ what: `sealing ${FILES} files`, figure: `${median(times.ours).toFixed(1)} ms`, against }]
  } finally {
    rmSync(workspace, { recursive: true, force: true })
  }
}

const NOTHING: Omit<Parameters<typeof buildProofPackage>[0], 'workspace' | 'touchedFiles'> = {
  durationMs: 0,
  task: { kind: 'chat', prompt: '' },
  model: { provider: '', model: '' },
  verdict: 'partial',
  gates: { redGreen: 'ok', mutationGate: 'not-run', fakeTests: 'not-run', regressions: 'unknown' },
  beforeHashes: new Map(),
  commands: [],
  tests: null,
  mutation: null,
  fakeTests: null,
  claimAudit: null,
  critic: null,
}
