import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { APP_VERSION } from '../../../../shared/base/version.ts'
import type { RunTask } from '../../../../shared/run/run.ts'
import { platform } from '../../../platform/index.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import { dayName, lineOf, RecordFile, safeName } from './files.ts'

export type TraceStep =
  /** The arguments as JSON; the trace keeps their beginning, without secrets. */
  | { kind: 'tool_call'; name: string; argsPreview: string }
  /** `chars`: the length of the result that the model gets. */
  | { kind: 'tool_result'; name: string; ok: boolean; chars: number }

export interface TraceResult {
  ok: boolean
  failure?: string
  turns: number
  tools: number
}

const CAP_BYTES = 5 * 1024 * 1024
const PREVIEW_CHARS = 300

export const tracesFolder = (): string => join(platform().paths.userData(), 'traces')

/** What one run did, step by step, in a file of its own: for finding out afterwards why it failed. */
export class TraceRecorder {
  private readonly file: RecordFile
  private bytes = 0
  private finished = false

  constructor(sessionId: string, workspace: string, task: RunTask) {
    const startedAt = Date.now()
    const name = `trace-${safeName(sessionId, 80)}-${startedAt}.jsonl`
    this.file = new RecordFile(join(tracesFolder(), dayName(startedAt), name))
    makeFolder(dirname(this.file.path))
    this.write({ v: 1, sessionId, workspace, task, startedAt, appVersion: APP_VERSION })
    this.file.flush()
  }

  get path(): string {
    return this.file.path
  }

  step(step: TraceStep): void {
    if (this.finished) return
    const shown = step.kind === 'tool_call' ? { ...step, argsPreview: previewOf(step.argsPreview) } : step
    if (this.write({ t: Date.now(), ...shown })) return
    this.end({ reason: 'size_cap', bytes: this.bytes, at: Date.now() })
  }

  /** Only the first end counts. A trace that has reached its size keeps the end that says so. */
  finish({ ok, failure, turns, tools }: TraceResult): void {
    if (this.finished) return
    const reason = failure ? { failure: redactSecrets(failure).slice(0, 500) } : {}
    this.end({ ok, ...reason, turns, tools, finishedAt: Date.now() })
  }

  private end(footer: object): void {
    this.finished = true
    this.file.append(lineOf({ type: 'footer', ...footer }))
    this.file.flush()
  }

  /** False when the file would grow too long. */
  private write(record: object): boolean {
    const line = lineOf(record)
    const size = Buffer.byteLength(line)
    if (this.bytes + size > CAP_BYTES) return false
    this.bytes += size
    this.file.append(line)
    return true
  }
}

function makeFolder(path: string): void {
  try {
    mkdirSync(path, { recursive: true })
  } catch {
    // Then the first line cannot be written either, and the log says so.
  }
}

/** Cut twice: a file's whole content is not worth searching, and half a secret would not be found. */
const previewOf = (args: string): string =>
  redactSecrets(args.slice(0, PREVIEW_CHARS * 4)).slice(0, PREVIEW_CHARS)
