import type { JournalLine, JournalSummary } from '../journal.ts'
import type { SkillEntry } from '../learned/skills.ts'
import type { ReviewFinding } from '../run/events.ts'
import type { AgentRunParams, ApprovalDecision } from '../run/run.ts'
import type { SubagentRecord } from '../run/subagents.ts'
import type { TaskMode } from '../run/vocabulary.ts'
import type { ChatMessage } from '../session.ts'
import { type Reply, request } from './member.ts'

/** The runs of the window. */
export const AGENT = {
  agentRun: request<(params: AgentRunParams) => Joined | undefined>('plm:agent:run'),
  agentAbort: request<() => void>('plm:agent:abort'),
  agentApproval: request<(decision: ApprovalDecision) => void>('plm:agent:approval'),
  agentPlanApprove:
    request<(sessionId: string, choice: PlanChoice, feedback?: string) => { ok: true; choice: PlanChoice }>(
      'plm:agent:plan-approve',
    ),
  agentSteer: request<(sessionId: string, text: string) => { ok: true; n: number }>('plm:agent:steer'),
  agentTaskMode:
    request<(sessionId: string, taskMode: TaskMode) => { ok: true; taskMode: TaskMode }>(
      'plm:agent:task-mode',
    ),
  agentReviewRun: request<(sessionId: string) => ReviewResult>('plm:agent:review-run'),
  agentRecap: request<(sessionId: string) => Reply<{ markdown: string }>>('plm:agent:recap'),
  skillsList: request<(workspace: string) => SkillEntry[]>('plm:agent:skills-list'),
  skillDelete: request<(workspace: string, slug: string) => { ok: boolean }>('plm:agent:skill-delete'),
  slashCommands: request<(workspace: string) => SlashCommand[]>('plm:agent:slashCommands'),
  queueSend: request<(sessionId: string, text: string) => number>('plm:queue:send'),
  goalSet: request<(sessionId: string, goal: string) => { ok: true }>('plm:goal:set'),
  goalClear: request<(sessionId: string) => { ok: true }>('plm:goal:clear'),
  goalGet: request<(sessionId: string) => { goal: string; pct: number } | { goal: null }>('plm:goal:get'),
  subagentsList: request<(workspace?: string) => SubagentRecord[]>('plm:subagents:list'),
  subagentsGet: request<(id: string) => SubagentRecord | null>('plm:subagents:get'),
  subagentsRetry:
    request<(id: string) => { ok: boolean; id?: string; error?: string }>('plm:subagents:retry'),
  subagentsClear: request<() => { ok: boolean }>('plm:subagents:clear'),
  journalList: request<(limit?: number) => JournalSummary[]>('plm:journal:list'),
  journalRead: request<(file: string, maxLines?: number) => JournalLine[]>('plm:journal:read'),
}

/** The message went to an agent that was at work in the conversation since `startedAt`; these are its rows so far. */
export interface Joined {
  startedAt: number
  rows: ChatMessage[]
  /** The ids of those that somebody has sent from elsewhere and the agent has not read yet. */
  unread: string[]
}

/** What the user makes of a submitted plan. */
export type PlanChoice = 'auto' | 'manual' | 'revise'

export interface ReviewResult {
  ok: boolean
  findings: ReviewFinding[]
  summary?: string
  /** There was nothing to review. */
  clean?: boolean
  error?: string
}

/** A command file: what follows its "/name" goes into its text, which the agent then reads. */
export interface SlashCommand {
  name: string
  /** Its first line. */
  description?: string
  source: 'user' | 'workspace'
  path: string
}
