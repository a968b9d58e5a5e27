/*
 * Renders a package as Markdown: a heading with the verdict, a table of gate results, then folding
 * blocks for files and commands. It reads the package alone and checks neither signature nor
 * files, so the text repeats what the package says. A block whose list is empty is left out with
 * its heading.
 */
import { fenced } from '../../../../shared/base/text.ts'
import type { ProofVerdict } from '../falseDone.ts'
import { proofFileName } from './build.ts'
import type { ProofFile, ProofPackage } from './package.ts'

/**
 * A verdict without an entry gets the cross.
 */
const MARKS: Partial<Record<ProofVerdict, string>> = { proven: '✅', partial: '🟡' }
/**
 * The summary line still counts all files: 55 of them give a count of 55 above 40 rows.
 */
const MAX_FILES = 40
const MAX_COMMANDS = 20

/** A package as a comment that can be pasted into a code review. */
export function proofToMarkdown(proof: ProofPackage): string {
  const { verdict, signature, model, createdAt, fingerprint, commands } = proof
  const keyId = signature.keyId || '—'
  return [
    `## ${MARKS[verdict] ?? '❌'} Varova Proven Change — ${verdict.toUpperCase()}`,
    '',
    '| Gate | Result |',
    '|---|---|',
    ...gateRows(proof).map(([gate, result]) => `| ${gate} | ${result} |`),
    '',
    `Signed: Ed25519 · key \`${keyId}\` · the public key travels INSIDE the package — anyone can verify with \`varova verify\`.`,
    '',
    ...(fingerprint.files.length > 0 ? filesBlock(fingerprint.files) : []),
    ...(commands.length > 0 ? commandsBlock(commands) : []),
    `Re-verify locally: \`varova verify ${proofFileName(proof)} --rerun\``,
    '',
    `<sub>signed ed25519/${keyId} · ${model.provider}/${model.model} · ${createdAt}</sub>`,
  ].join('\n')
}

function gateRows({ gates, mutation, fakeTests, claimAudit, critic }: ProofPackage): [string, string][] {
  // killRate is a fraction: 3 of 4 killed is 0.75 and shows as 75%. Without a mutation record the
  // row holds the gate's word alone.
  const killed = mutation
    ? ` — killed ${mutation.killed}/${mutation.ran} (${Math.round(mutation.killRate * 100)}%)`
    : ''
  const fakes = fakeTests ? ` — ${fakeTests.high} high-severity in ${fakeTests.scanned} file(s)` : ''
  return [
    ['Red→green', gates.redGreen],
    ['Mutation gate (changed lines)', gates.mutationGate + killed],
    ['Fake-test detector', gates.fakeTests + fakes],
    ['Regressions', gates.regressions],
    [
      'Claim audit',
      claimAudit
        ? `${claimAudit.total - claimAudit.unsupported}/${claimAudit.total} claims evidenced`
        : 'not-run',
    ],
    ['Critic', critic ? `${critic.critical} critical / ${critic.findings} findings` : 'not-run'],
  ]
}

const filesBlock = (files: readonly ProofFile[]): string[] => [
  `<details><summary>Touched files (${files.length}) — sha256 before → after</summary>`,
  '',
  '| File | Status | sha256 after |',
  '|---|---|---|',
  ...files.slice(0, MAX_FILES).map(({ path, status, shaAfter }) => {
    // A bare pipe in a path would end the table cell. A file that could not be hashed has a dash
    // in place of its shortened hash.
    return `| ${path.replaceAll('|', '\\|')} | ${status} | ${shaAfter ? `${shaAfter.slice(0, 12)}…` : '—'} |`
  }),
  '',
  '</details>',
  '',
]

/**
 * Takes the end of the list in its own order, without the output tails that the package also
 * holds.
 */
const commandsBlock = (commands: ProofPackage['commands']): string[] => [
  '<details><summary>Commands executed (with exit codes)</summary>',
  '',
  fenced(
    commands
      .slice(-MAX_COMMANDS)
      .map(({ command, exitCode }) => `$ ${command}  →  exit ${exitCode}`)
      .join('\n'),
  ),
  '',
  '</details>',
  '',
]
