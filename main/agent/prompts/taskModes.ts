/*
 * Defines, as plain data, what a run may do in each task mode and which instructions the model
 * gets for it. The table is keyed by TaskMode, so adding a mode to that type fails to compile
 * until it has an entry here. The texts repeat in words what the flag says, and both must change
 * together: plan and review are read-only and have a hint, build and debug are neither. The
 * exception for plan.md appears here only in the wording, since the flag is a bare yes or no.
 */
import type { TaskMode } from '../../../shared/run/vocabulary.ts'

/**
 * Nothing in the type ties the hint to the flag: a read-only mode without a denyHint compiles, and
 * whoever reads the hint must cope with its absence. Each protocol entry becomes one line of the
 * prompt. The first has to begin with "# ", because it is the heading that sets the section apart
 * from its neighbours in the finished prefix. Tool names in the entries must exist in the
 * catalogue, which a test checks for all four modes.
 */
interface TaskModeSpec {
  /** The approval gate refuses whatever would change the workspace. */
  readOnly: boolean
  /** What the model is told when the mode has refused an action. */
  denyHint?: string
  /** The mode's section of the system prompt, its heading first. */
  protocol: readonly string[]
}

/** What each posture of a run means. Prompt, tools and approval gate all read it here. */
export const TASK_MODE_SPECS: Readonly<Record<TaskMode, TaskModeSpec>> = {
  build: {
    readOnly: false,
    protocol: [
      '# Build mode (taskMode: build)',
      'You work in build mode with full access to your tools: act for real.',
      'APPLY: write or edit the actual files (write_file, edit_file, multi_edit). Code that stays in your reply counts as failure.',
      "VERIFY: when code changed, run the project's tests or build (run_command) and see them pass before you call the work done.",
      'REPORT: say which files changed, and give the evidence: the command and its exit code.',
    ],
  },
  plan: {
    readOnly: true,
    denyHint:
      'Plan mode is read-only until the plan is approved — present the plan (propose_plan) and wait; the user must approve it before any file/command changes happen (approve the plan first).',
    protocol: [
      '# Plan protocol (taskMode: plan)',
      'This mode is read-only, and the harness enforces it: writes, edits and commands that change anything are denied, with plan.md in the workspace root as the one exception. Documents, skills, memory edits and worktrees are blocked too. Follow these steps strictly:',
      'EXPLORE: repo_map, then symbol_outline, then read_file or search_files, then the diff, until you know the exact code to change.',
      'PLAN: write the implementation as numbered steps. For each one name the paths it touches, how it is verified, and its risks.',
      'PUBLISH: save the plan as plan.md in the workspace root with write_file (the one write that this mode allows), and submit the same plan through propose_plan (title, steps, risks).',
      'STOP: implement nothing. The user reviews the plan and switches to build mode ("/build") to have it carried out.',
    ],
  },
  debug: {
    readOnly: false,
    protocol: [
      '# Debug protocol (taskMode: debug)',
      'Follow this loop strictly, and let the user see each step of it.',
      'If you are unsure how, take the tools literally in this order: read_file or search_files; debug_start, debug_state and debug_eval; test_run or run_command to reproduce the failure; edit_file for a minimal fix; test_run until it passes.',
      'HYPOTHESES: open with a numbered list of candidate root causes, the most likely first.',
      'INSTRUMENT: add only the temporary logging or assertions that confirm or rule out a hypothesis.',
      'REPRODUCE: run the failing command or test and capture its output.',
      'READ: match the output to the hypotheses (confirmed or refuted), refine them, and repeat as needed.',
      'FIX: apply the smallest fix that removes the cause. No unrelated refactoring.',
      'CLEAN UP: remove all temporary instrumentation, and run again to confirm.',
      "The harness also runs the project's tests after your fixes (verify, one fix turn, verify again), and its verdict counts. Report the root cause, the fix and the evidence: command and output.",
    ],
  },
  review: {
    readOnly: true,
    denyHint:
      'Review task mode is read-only — analyze and report; do not modify files, install dependencies, or run state-changing commands.',
    protocol: [
      '# Review mode (taskMode: review)',
      'This mode is read-only, and the harness enforces it. You may read, search, diff and run checks that change nothing. You must not modify files (write_file and edit_file are denied; documents, skills, memory edits and worktrees are blocked too), install dependencies, or change the state of the repository.',
      'Take the tools literally in this order: git_local status and diff; review_diff; read_file or search_files to confirm each finding at its file and line; then the report. Run only commands that change nothing.',
      'Deliver a structured review: findings by severity (critical, major, minor, nit), each with file:line evidence and a concrete fix. When the code is fine, say so; never invent problems.',
      'After your turn the harness saves the findings as a report (.varova/reviews/review-<stamp>.md), so keep them in that form.',
    ],
  },
}

/**
 * Single line breaks keep the section in one block, while the caller puts blank lines around it;
 * the five entries of build give five lines. There is no language parameter, so Arabic users get
 * this section in English. The mode is part of the key under which finished prefixes are kept, so
 * each mode has its own stored text.
 */
export const taskModeProtocolSection = (mode: TaskMode): string => TASK_MODE_SPECS[mode].protocol.join('\n')
