import type { Run } from '../run/run.ts'

const MAX_FILES = 12
const MAX_COMMANDS = 10

/** What the run has really done so far, in words for a model that judges it. */
export function evidenceBlock({ evidence }: Pick<Run, 'evidence'>): string {
  const files = [...evidence.touchedFiles]
  const commands = evidence.commandsRun
  return [
    files.length > 0
      ? `Files changed (${files.length}): ${files.slice(0, MAX_FILES).join(', ')}`
      : 'Files changed: NONE',
    commands.length > 0 ? `Commands executed (${commands.length}):` : 'Commands executed: NONE',
    ...commands.slice(-MAX_COMMANDS).map(({ cmd, ok }) => `  - ${cmd} → ${ok ? 'exit 0' : 'FAILED'}`),
  ].join('\n')
}
