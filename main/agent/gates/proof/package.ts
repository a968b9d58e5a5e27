import type { ProofVerdict } from '../falseDone.ts'
import type { MutationReport } from '../mutation/verdict.ts'

export const PROOF_FORMAT = 'varova-proof'

/** What each gate made of the run. */
export interface ProofGates {
  redGreen: 'ok' | 'missing' | 'not-applicable'
  mutationGate: MutationReport['verdict'] | 'not-run'
  fakeTests: 'findings' | 'clean' | 'not-run'
  regressions: 'present' | 'none' | 'unknown'
}

/** What a run has shown of itself, as the package holds it. */
export interface ProofEvidence {
  task: { kind: string; goal?: string; prompt: string }
  model: { provider: string; model: string }
  commands: readonly { command: string; exitCode: number; outputTail?: string }[]
  tests: {
    runs: readonly { phase: string; command: string; exitCode: number; at: string }[]
    regressions: readonly string[]
  } | null
  mutation:
    | (Pick<MutationReport, 'ran' | 'killed' | 'killRate' | 'verdict'> & {
        survivors: readonly { file: string; lineNo: number; op: string; before: string; after: string }[]
      })
    | null
  fakeTests: {
    scanned: number
    high: number
    findings: readonly { file: string; line: number; rule: string; note: string }[]
  } | null
  claimAudit: {
    total: number
    unsupported: number
    claims: readonly { claim: string; kind: string; supported: boolean }[]
  } | null
  critic: { findings: number; critical: number; summary: string } | null
}

export interface ProofFile {
  /** From the workspace, with slashes on every system. */
  path: string
  status: 'added' | 'modified' | 'unchanged' | 'missing-at-verify'
  shaBefore: string | null
  shaAfter: string | null
  bytesAfter: number | null
}

export interface ProofSignature {
  alg: 'ed25519'
  /** Names the key for people: the beginning of its hash. */
  keyId: string
  publicKey: string
  sig: string
}

/** The members stand in the order in which the file shows them. */
export interface ProofPackage extends ProofEvidence {
  format: typeof PROOF_FORMAT
  version: 2
  id: string
  createdAt: string
  durationMs: number
  workspaceName: string
  verdict: ProofVerdict
  fingerprint: { algorithm: 'sha256'; files: ProofFile[] }
  gates: ProofGates
  signature: ProofSignature
}
