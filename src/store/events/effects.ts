/*
 * Decides what an agent event does to the conversation. A table maps the event's type to a
 * function that gets the scene, with rows, store and run, and returns an outcome: new rows,
 * changed state, a notice, and work to follow once the store has changed. Rows are replaced and
 * not edited in place, while the run's record may be written directly. Some effects build on
 * earlier events, as a tool's result takes its name from the row of its call.
 */
import type { AgentEvent, AgentEventType } from '../../../shared/run/events.ts'
import { isTyped } from '../../../shared/run/rows.ts'
import { mayChangeFiles } from '../../../shared/tools/traits.ts'
import { approvalRequested } from '../conversation/approvals.ts'
import { lastUserTask } from '../run/report.ts'
import { type CardEvent, cardOf } from './cards.ts'
import type { Effect, Outcome, Scene } from './effect.ts'
import { onAborted, onError, onTaskReport, onTurnEnd } from './endings.ts'
import { messageEnd } from './messageEnd.ts'
import { sysNotice } from './notices.ts'
import { planReady } from './plan.ts'
import { previewOpen } from './previewOpen.ts'
import { appendReply, appendUserRow, closeTrailingStream, endLastRow, endStreaming, toolRow } from './rows.ts'
import { subagentProgress } from './subagent.ts'

const showCard = ({ rows }: Scene, event: CardEvent): Outcome => ({ rows: appendReply(rows, cardOf(event)) })

/** What each event does to the conversation. One that is not here leaves it as it is. */
const EFFECTS: { [T in AgentEventType]?: Effect<T> } = {
  sys_notice: sysNotice,
  message_end: messageEnd,
  // Kept on the run and not in the store: replies that follow are named after it, and those
  // already written keep their name.
  answering({ run }, { provider, model }) {
    run.speaker = `${provider}/${model}`
    return {}
  },

  // Marks the last typed row as an aside. Without one, `findLastIndex` gives -1, `rows[-1]` is
  // undefined, and nothing changes.
  command_answered({ rows }) {
    const at = rows.findLastIndex(isTyped)
    const typed = rows[at]
    return typed ? { rows: rows.with(at, { ...typed, from: 'aside' }) } : {}
  },

  tool_start: ({ rows }, { toolCallId, name, args, kept }) => ({
    rows: [
      ...endLastRow(rows),
      toolRow({
        kind: 'tool_call',
        toolCallId,
        toolName: name,
        content: typeof args === 'string' ? args : JSON.stringify(args ?? {}),
        ...(kept && { kept }),
      }),
    ],
  }),
  // The result brings only the id, so the tool's name comes from the latest call that has it. With
  // no such call the name is left off the row.
  tool_result: ({ rows }, { toolCallId, ok, output, refused }) => {
    const call = rows.findLast((row) => row.kind === 'tool_call' && row.toolCallId === toolCallId)
    const tool = call?.toolName ?? ''
    return {
      rows: [
        ...rows,
        toolRow({
          kind: 'tool_result',
          toolCallId,
          ...(tool && { toolName: tool }),
          content: output,
          resultOk: ok,
          ...(refused && { refused }),
        }),
      ],
      ...(ok && mayChangeFiles(tool) && { after: ({ agentChangedFiles }) => agentChangedFiles(tool) }),
    }
  },
  todo: (_, { todos }) => ({ state: { todos } }),
  doom_loop: (_, { tool, count }) => ({
    notice: {
      en: `Repeating tool call: ${tool} ×${count} — awaiting your decision`,
      ar: `تكرار أداة: ${tool} ×${count} — بانتظار قرارك`,
    },
  }),
  approval_request: approvalRequested,
  preview_open: previewOpen,

  goal_progress: (_, { goal, pct }) => ({ state: { activeGoal: { goal, pct } } }),
  goal_done: (_, { goal }) => ({
    state: { activeGoal: null },
    notice: { en: `Goal achieved: ${goal}`, ar: `تحقّق الهدف: ${goal}` },
  }),
  plan_ready: planReady,
  task_mode: (_, { taskMode }) => ({ state: { taskMode } }),
  // The open reply is closed first, so that what the agent says next starts a new one below the
  // steer.
  steer_injected: ({ rows }, { text }) => ({
    rows: appendUserRow(closeTrailingStream(rows), { content: text, model: 'steer' }),
    state: { steerPending: false },
  }),
  queued_count: ({ rows, store }, { n }) => {
    // A count that is negative, infinite or not a number changes nothing.
    if (!(Number.isFinite(n) && n >= 0)) return {}
    // A count of 1.7 is taken as 1. With a, b, c waiting, the slice below then starts at 2 and
    // leaves c.
    const queuedCount = Math.floor(n)
    // The engine takes the oldest first.
    const left = <T>(waiting: readonly T[]) => waiting.slice(Math.max(0, waiting.length - queuedCount))
    // Each conversation has a queue of its own.
    const isHere = (id: string) => rows.some((row) => row.id === id)
    // Held rows of other conversations pass through untouched; only those found among these rows
    // shrink with the count.
    const elsewhere = store.heldRows.filter((id) => !isHere(id))
    return {
      // What the agent says from now on answers the message, and stands below it.
      ...(queuedCount < store.queuedCount && { rows: closeTrailingStream(rows) }),
      state: {
        queuedCount,
        ...(queuedCount === 0 && { planAnswered: false }),
        queuedItems: left(store.queuedItems),
        heldRows: [...elsewhere, ...left(store.heldRows.filter(isHere))],
      },
    }
  },
  compaction_done: ({ rows }, { summary }) => {
    const task = lastUserTask(rows)
    const content = `[Compacted context]\n${summary}`
    // `covers` names the last row that the summary stands for, and is undefined when the
    // conversation is empty.
    const head = appendUserRow([], { from: 'engine', content, covers: rows.at(-1)?.id })
    return {
      rows: [...head, ...endStreaming(rows)],
      ...(task && { state: { continueHint: { task, reason: 'compacted' } } }),
      notice: { en: 'Context compacted (full history kept)', ar: 'تم ضغط السياق (محفوظ بالكامل)' },
      // Runs after the change, so that what is saved already begins with the summary.
      after: ({ persistSession }) => persistSession(),
    }
  },
  subagent_progress: subagentProgress,

  verify_run: showCard,
  goal_verified: showCard,
  critic_verdict: showCard,
  run_receipt: showCard,
  claim_audit: showCard,
  mutation_check: showCard,
  proof_package: showCard,
  mutation_gate: showCard,
  red_green: showCard,
  fake_tests: showCard,
  compaction: showCard,
  // Findings that are missing count as an empty list in the card, in `lastReview` and in the
  // number of the notice alike.
  review_findings: (scene, event) => {
    const { findings = [], summary } = event
    return {
      ...showCard(scene, { ...event, findings }),
      state: { lastReview: { findings, summary } },
      notice: {
        en: `Review complete: ${findings.length} findings`,
        ar: `اكتملت المراجعة: ${findings.length} ملاحظة`,
      },
    }
  },
  false_done: (_, { claimed, falseDone, rate }) => ({
    state: { falseDoneStats: { claimed, falseDone, rate } },
  }),
  budget_state: (_, { label }) => ({ state: { verificationBudgetLabel: label } }),

  dna_updated: () => ({ after: ({ loadDna }) => void loadDna() }),
  skills_changed: () => ({ after: ({ loadSkills }) => void loadSkills() }),
  // Stage `scan` with detail `3 files` reads `scan · 3 files`; with no detail the dot goes too.
  wiki_stage: (_, { stage, detail }) => {
    const text = detail ? `${stage} · ${detail}` : stage
    return { notice: { en: `Wiki: ${text}`, ar: `الويكي: ${text}` } }
  },

  error: onError,
  aborted: onAborted,
  task_report: onTaskReport,
  turn_end: onTurnEnd,
}

/**
 * The table ties each function to its own event, which a lookup by a union of types can't express.
 * The cast holds because the key is taken from the event that is passed on. A type without an
 * entry gives undefined.
 */
export const effectOf = (event: AgentEvent) =>
  EFFECTS[event.type] as ((scene: Scene, event: AgentEvent) => Outcome) | undefined
