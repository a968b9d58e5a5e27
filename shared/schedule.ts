import type { ModelConfig } from './models/providers.ts'

export interface ScheduleTrigger {
  kind: 'cron' | 'file-watch' | 'webhook' | 'ci-failure'
  /** What is watched: a path, or a repository as "owner/name". */
  path?: string
}

/** What the user decides about a job. */
export interface ScheduleJobInput {
  name: string
  prompt: string
  workspace: string
  cron: string
  /** It is, unless the user says otherwise. */
  enabled?: boolean
  /** What the run may do at most. */
  mode?: 'read' | 'autoEdit' | 'fullAccess'
  trigger?: ScheduleTrigger
  model?: ModelConfig
}

export interface ScheduleJob extends ScheduleJobInput {
  id: string
  mode: 'read' | 'autoEdit' | 'fullAccess'
  enabled: boolean
  createdAt: number
  lastRun?: number
  lastStatus?: 'ok' | 'error' | 'running'
  lastMessage?: string
  sessionId?: string
  nextRun?: number
  lastFireSlot?: number
  runCount?: number
  consecutiveErrors?: number
  lastDurationMs?: number
  lastError?: string
  lastEvent?: ScheduleEvent
}

/** How the scheduler itself stands. */
export interface SchedulerStatus {
  running: boolean
  quitting: boolean
  jobCount: number
  inFlight: number
  webhookListening: boolean
  webhookPort: number | null
  webhookError: string | null
  storePath: string
  eventSeq: number
  tickMs: number
  /** Whether it has seen a job to its end. */
  observed: boolean
}

/** How programs on this machine start a job. */
export interface ScheduleWebhook {
  /** With `<jobId>` in the place of the job. */
  url: string
  token: string
  listening: boolean
  port: number | null
  error: string | null
}

export interface ScheduleEvent {
  seq: number
  jobId: string
  jobName?: string
  status: 'running' | 'ok' | 'error'
  at: number
  sessionId?: string
  message?: string
}
