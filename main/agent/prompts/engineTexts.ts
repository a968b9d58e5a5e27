import { GOAL_MARKER } from '../../../shared/run/goalMarker.ts'

/*
 * What the engine itself writes into a conversation. The model must be able to tell it from the user's words, so
 * each text opens with a tag of its own or with one of these prefixes.
 */
export const SYSTEM_NOTE_PREFIX = '[system] '
export const QUEUE_MSG_PREFIX = '[user, sent while you were working] '
export const STEER_NOTE_PREFIX = '[steered — sent while you were working] '

/** Opens a run of a session that has a goal. */
export const goalMessage = (goal: string): string =>
  `[active goal] ${goal}\nWork autonomously toward this goal turn after turn until it is FULLY met — do not stop to ask unless genuinely blocked. Plan and track the work with todo_write. When every part of the goal is done and verified, end your final message with the exact marker ${GOAL_MARKER} on its own line.`

/** Follows `CONTINUE_MSG` while the session has a goal. */
export const goalReminderSuffix = (goal: string): string =>
  `\n\n[active goal] ${goal} — keep working autonomously until the goal is fully met. End your final message with exactly ${GOAL_MARKER} only when every part is done and verified.`

/** Opens the next round of a run that has used up its turns. */
export const CONTINUE_MSG =
  '[system] You reached the step budget for this round, but the task is not done. Continue: review your todo list, keep implementing the remaining items, and verify your work (build/tests) as you go. Reply with exactly "DONE" only when every item is complete and verified.'

/** Follows an answer that broke off while the user was reading it. */
export const STREAM_DROP_CONTINUE_MSG =
  '[system] Your previous reply stream was interrupted mid-task (connection drop / provider stall). CONTINUE EXACTLY where you left off — same task, same plan, no recap. Tool results already recorded above are DONE; do not re-run them. If you were about to call a tool, issue that call again COMPLETE from the start of the call (the interrupted attempt never executed). If the work is actually finished, say DONE.'

/** Stands in the model's own message in place of a tool call that could not be read. */
export const DROPPED_TOOL_BLOCK =
  '[system note: the tool call block above was DROPPED — unknown tool name or malformed JSON. Re-emit it with a valid tool name and strict JSON arguments.]'

export const REPEATED_FAILURE_NUDGE =
  'This exact tool call has already failed twice. STOP calling it. Use a DIFFERENT tool (write_file + SVG/CSS) or state the blocker and move on. Repeating it will not work.'

export const TOOL_LOOP_BREAKER_NUDGE =
  'STOP repeating this failing call. Change the arguments using the EXACT fix below, or use a DIFFERENT tool / state the blocker. Repeating unchanged will not work and will stay blocked.'

/** The result of a call whose arguments are no JSON object. */
export const MALFORMED_JSON_MSG = `Your tool_use arguments were invalid JSON. Re-emit the tool call with valid JSON arguments (a single JSON object matching the tool schema, no trailing commas, no comments). EXACT FIX: emit ONLY the tool's argument object — no outer {"tool","args"} wrapper, no extra closing brace, no duplicate copy of the same call. Example: {"path":"report.pdf","content":"..."}. ${TOOL_LOOP_BREAKER_NUDGE}`

/** The result of a call that never got one. */
export const INTERRUPTED_RESULT = '[interrupted — no result recorded]'

/** The first message of an `init` run. */
export const INIT_PROMPT =
  'Analyze this project thoroughly (list dirs, read README/package.json/manifests, sample key source files) then create MEMORY.md at the workspace root documenting: project purpose, tech stack, structure map, build/test commands, conventions. Keep it under 120 lines.'

/** The system prompt of a call that folds a conversation into a summary. */
export const COMPACT_SYSTEM = [
  'You compact coding-agent transcripts. Produce a DENSE STRUCTURED summary under 800 words with EXACTLY these sections:',
  '## Goal & constraints (verbatim user asks, non-negotiables)',
  '## Decisions made (with the WHY)',
  '## Files touched (path — what changed and why)',
  '## Current state (what works / what was just done)',
  '## Open questions & blockers',
  '## Next steps (ordered, concrete)',
  'Never drop: exact file paths, command lines, error messages, numeric values, names the user gave. Write facts, not prose.',
].join('\n')

/** The final answer of a run that was ended before the model wrote one. */
export const silentStopFallback = (reason: string): string =>
  `[system — interrupted] The run stopped because ${reason}. The agent did not write a final summary; all work completed so far is preserved on disk. [system — انقطاع] توقف التشغيل بسبب ${reason} ولم يكتب الوكيل ملخصاً نهائياً؛ العمل المنجز محفوظ على القرص.`
