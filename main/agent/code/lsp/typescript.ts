import { readFileSync, realpathSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { AskServer, ServerStart } from './servers.ts'

/**
 * TypeScript brings its own server since version 7; the one that people install does not work with it. For an earlier
 * version that one is told which TypeScript to take: by itself it would run the one of the project.
 */
export function startTypescript(program: string): ServerStart {
  const args = ['--stdio']
  const typescript = typescriptBeside(program)
  if (!typescript) return { program, args, runsProject: true }
  const { folder, major } = typescript
  if (major >= 7) return { program: process.execPath, args: [join(folder, 'bin', 'tsc'), '--lsp', ...args] }
  return {
    program,
    args,
    options: {
      tsserver: { path: join(folder, 'lib', 'tsserver.js') },
      // It would ask the registry for the names of the project's packages.
      disableAutomaticTypingAcquisition: true,
    },
    diagnose,
  }
}

const CHECKS = ['syntacticDiagnosticsSync', 'semanticDiagnosticsSync', 'suggestionDiagnosticsSync']
const SEVERITIES: Record<string, number> = { error: 1, warning: 2, suggestion: 4 }

/** This server publishes in several steps, the first of them empty. What stands behind it answers at once. */
async function diagnose(ask: AskServer, file: string): Promise<unknown[]> {
  const found: unknown[] = []
  for (const check of CHECKS) {
    const answer = await ask('workspace/executeCommand', {
      command: 'typescript.tsserverRequest',
      arguments: [check, { file }],
    })
    if (isRecord(answer) && Array.isArray(answer.body))
      found.push(...answer.body.filter(isRecord).map(asDiagnostic))
  }
  return found
}

/** There, lines and columns count from 1. */
function asDiagnostic({ start, text, category }: Record<string, unknown>): object {
  const { line, offset } = isRecord(start) ? start : {}
  return {
    range: { start: { line: Number(line) - 1, character: Number(offset) - 1 } },
    severity: SEVERITIES[String(category)],
    message: text,
  }
}

/** The TypeScript that was installed along with the server. */
function typescriptBeside(program: string): { folder: string; major: number } | null {
  let place = realpathSync(program)
  while (place !== dirname(place)) {
    place = dirname(place)
    const folder = join(place, 'node_modules', 'typescript')
    const version = versionOf(folder)
    if (version) return { folder, major: Number.parseInt(version, 10) }
  }
  return null
}

function versionOf(folder: string): string | null {
  try {
    const { version } = parseRecord(readFileSync(join(folder, 'package.json'), 'utf8')) ?? {}
    return typeof version === 'string' ? version : null
  } catch {
    return null
  }
}
