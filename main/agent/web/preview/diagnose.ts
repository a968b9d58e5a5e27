/*
 * Gathers what is known about the preview servers, the open ports, the installed Node.js and the
 * project's `package.json`, and joins it into one text report. Likely causes come from comparing
 * Node.js versions and from matching the end of the server's log against known complaints. Each
 * cause carries an action and the lines that speak for it, and the raw log tail closes the report
 * for whatever the patterns miss.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { DevStatus, PreviewStatus } from '../../../../shared/workspace/preview.ts'
import { folderText } from '../../../services/files/folderFile.ts'
import { scanPorts } from '../../../services/preview/dev/ports.ts'
import { devStatus } from '../../../services/preview/dev/server.ts'
import { staticStatus } from '../../../services/preview/static/server.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { ok, type ToolExecutor } from '../../toolkit/context.ts'

/**
 * One finding: `cause` and `action` fill the numbered list, while `evidence` is printed in a
 * section of its own after it.
 */
interface Cause {
  cause: string
  action: string
  evidence: string[]
}

/**
 * This bounds the search as well as the printout: a complaint further back than 60 lines yields no
 * cause.
 */
const DIAGNOSE_LOG_TAIL = 60
const LOG_TAIL_CHARS = 4000
const GREP_LINE_CAP = 240
const MAX_EVIDENCE = 4

/** What a development server complains of. `NODE` stands for the version on this machine. */
const FAMILIES: readonly (readonly [lines: RegExp, cause: string, action: string])[] = [
  [
    /EADDRINUSE|address already in use|port.*already/i,
    'PORT CONFLICT — the dev server port is taken by another process.',
    'port_probe to identify the owner, stop it (process_kill) or change the port; then retry preview dev_start.',
  ],
  [
    /Cannot find module|ERR_MODULE_NOT_FOUND|Module not found|Cannot resolve/i,
    'MISSING DEPENDENCY — a module is not installed.',
    'env_install (manager npm) then retry; confirm node_modules exists.',
  ],
  [
    /SyntaxError|Unexpected token|Unexpected end of|parsing error/i,
    'SYNTAX ERROR — a source file fails to parse.',
    'read the file:line from the evidence, fix the syntax, save, retry.',
  ],
  [
    /error TS\d|Type error/i,
    'TYPESCRIPT ERROR — type-check failed.',
    'read the failing file/line from the evidence, fix the types, retry.',
  ],
  [
    /command not found|is not recognized|ENOENT|no such file or directory/i,
    'MISSING BINARY/RUNTIME — a command the dev script needs is not installed or a file is missing.',
    'env_probe to see what exists; install the runtime or create the missing file.',
  ],
  [
    /ECONNREFUSED|EAI_AGAIN|getaddrinfo|network/i,
    'NETWORK/BACKEND FAILURE — the dev server could not reach a dependency (proxy, API, registry).',
    'verify the API/env config; retry after connectivity returns.',
  ],
  [
    /Unsupported engine|not supported in this node|Node\.js version/i,
    'RUNTIME VERSION MISMATCH — the project needs a different node version.',
    'project engines field vs node NODE; switch runtimes and retry.',
  ],
  [
    /Webpack|Failed to compile|Build failed/i,
    'BUILD FAILURE — the bundler rejected the sources.',
    'read the bundler error above, fix the flagged file, retry.',
  ],
]

/** Says why the project's server fails or hangs, as far as its log and its `package.json` tell. It changes nothing. */
export const diagnosePreview: ToolExecutor = async (_args, { workspace }) => {
  // Neither needs the other's result, so they run side by side.
  const [node, ports] = await Promise.all([localNode(), scanPorts()])
  const dev = devStatus()
  const project = parseRecord(folderText(workspace, 'package.json'))
  const log = dev.lines.slice(-DIAGNOSE_LOG_TAIL)
  // This order is the ranking in the report: a Node.js that is too old comes first, then the
  // families in the order of their table, however many lines each one matched.
  const causes = [...tooOldNode(project, node), ...causesIn(log, node)]
  return ok(
    [
      '=== PREVIEW DIAGNOSIS (read-only; the fix + retry loop is yours) ===',
      devLine(dev),
      staticLine(staticStatus()),
      `agent-started URLs: ${dev.agentUrls.join(', ') || '(none)'}`,
      `open local ports: ${ports.join(', ') || '(none of the common dev ports)'}`,
      projectLine(project, workspace),
      '',
      ...causeLines(causes, dev.state),
      '',
      ...logLines(log),
    ].join('\n'),
  )
}

/**
 * Holds the promise and not its result, so calls that overlap share one lookup. It is kept for as
 * long as the program runs.
 */
let nodeVersion: Promise<string> | undefined

/** Of the Node.js that runs the project; without one, that of the program. */
function localNode(): Promise<string> {
  nodeVersion ??= versionOf('node').then((version) => version ?? process.version)
  return nodeVersion
}

function tooOldNode(project: Record<string, unknown> | null, node: string): Cause[] {
  const wanted = isRecord(project?.engines) ? String(project.engines.node ?? '') : ''
  // Takes the first digits that a dot follows, and 0 where there are none: `v18.20.4` gives 18 and
  // `>=20.10` gives 20.
  const major = (version: string): number => Number(/(\d+)\./.exec(version)?.[1] ?? 0)
  // With 18 here and 20 wanted, the cause below is reported. A project that names no version
  // counts as 0, so it gets no complaint.
  if (major(node) >= major(wanted)) return []
  return [
    {
      cause: `NODE VERSION TOO OLD — project wants node ^${wanted}, this machine has ${node}.`,
      action: 'upgrade node (or use nvm) and retry.',
      evidence: [`engines.node = ${wanted}`],
    },
  ]
}

export function causesIn(log: readonly string[], node: string): Cause[] {
  // A line may match several families and then serves as evidence for each. The patterns carry no
  // `g` flag, and must not: `test` would then remember its position from one line to the next and
  // miss matches.
  return FAMILIES.flatMap(([lines, cause, action]) => {
    const evidence = log.filter((line) => lines.test(line)).slice(0, MAX_EVIDENCE)
    // The replacement is case-sensitive, so in `vs node NODE` only the capitals give way to the
    // version.
    return evidence.length > 0 ? [{ cause, action: action.replace('NODE', node), evidence }] : []
  })
}

function devLine({ running, state, url, script }: DevStatus): string {
  // The state is shown even when nothing runs, so that a server that ended in `error` can be told
  // from one that was not started.
  const what = running ? state : `not running (state ${state})`
  return `dev server: ${what}${url ? ` → ${url}` : ''}${script ? ` (script: ${script})` : ''}`
}

const staticLine = ({ running, url }: PreviewStatus['static']): string =>
  `static server: ${running ? (url ?? 'running') : 'not running'}`

function projectLine(project: Record<string, unknown> | null, workspace: string): string {
  if (!project) return 'package.json: not found or unreadable in the workspace root — dev_start needs one.'
  // A `scripts` that is missing or no record is reported like a missing dev script.
  const script = isRecord(project.scripts) ? project.scripts.dev : undefined
  const modules = existsSync(join(workspace, 'node_modules')) ? 'present' : 'MISSING (run env_install)'
  return `package.json: dev script ${script ? `"${script}"` : 'MISSING'} · node_modules ${modules}`
}

function causeLines(causes: readonly Cause[], state: DevStatus['state']): string[] {
  if (causes.length > 0)
    return [
      'ROOT CAUSES (ranked):',
      ...causes.map(({ cause, action }, i) => `${i + 1}. ${cause}\n   → ${action}`),
      '',
      'EVIDENCE:',
      ...causes.flatMap(({ evidence }) => evidence.map((line) => `  | ${line.slice(0, GREP_LINE_CAP)}`)),
    ]
  // Without a match the server's state decides: after an error the reader is sent to the log,
  // otherwise the preview is called healthy.
  return state === 'error'
    ? ['ROOT CAUSES: none of the known patterns matched — read the raw log tail below.']
    : ['ROOT CAUSES: none — the preview looks healthy from the logs.']
}

const logLines = (log: readonly string[]): string[] =>
  log.length > 0
    ? [`LOG TAIL (last ${log.length} line(s)):`, log.join('\n').slice(-LOG_TAIL_CHARS)]
    : ['LOG TAIL: (no dev-server log yet — start it with preview action "dev_start" or run_background.)']
