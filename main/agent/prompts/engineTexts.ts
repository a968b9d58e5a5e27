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

/** Follows an answer that was cut at the output limit. */
export const CUT_OFF_MSG =
  '[system] Your previous reply was cut off at the max_tokens limit. CONTINUE EXACTLY where you stopped — same task, same plan, no recap, no repetition. If you were mid-code, keep writing the code; if the reply is actually complete, say DONE.'

/** Stands in the model's own message in place of a tool call that could not be read. */
export const DROPPED_TOOL_BLOCK =
  '[system note: the tool call block above was DROPPED — unknown tool name or malformed JSON. Re-emit it with a valid tool name and strict JSON arguments.]'

/** Follows an answer whose written calls could all not be read. */
export const REWRITE_CALL_MSG = `${SYSTEM_NOTE_PREFIX}No tool has run: your tool call could not be read. Write the whole block again, with one strict JSON object between its fences.`

/** What a machine may have to install with. */
const INSTALLERS = 'winget/choco/brew/apt/pip/npm'

/** Follows an answer that refuses the task before anything was tried. */
export function refusalRecoveryNudge(userAsk: string, tools: readonly string[], envSummary: string): string {
  return [
    '[SYSTEM — capability correction]',
    'Your previous message refused or claimed you lack tools. That is INCORRECT: you are Varova, running with FULL tool access on this machine — you can program ANYTHING in any language, create documents (make_document), generate images, browse the web, control this desktop, and install whatever a task needs.',
    `Available tools include: ${tools.slice(0, 14).join(', ')}… and more.`,
    ...(envSummary ? ['Machine capabilities:', envSummary] : []),
    `The user asked: ${userAsk.slice(0, 400).replace(/\s+/g, ' ')}`,
    `Execute the request NOW: pick the first concrete step (read/inspect with workspace_map, list_dir or read_file — anywhere on this machine), then build, run and verify. If a runtime or dependency is missing, INSTALL it with run_command (${INSTALLERS}) — that is part of the work, not a blocker. Do not apologize, do not discuss your capabilities, do not refuse. Begin.`,
  ].join('\n')
}

/** Follows an answer that gives up after a look around. */
export const GAVE_UP_NUDGE = `[SYSTEM — capability correction]
You stopped with refusal language after inspecting the machine. That is NOT the end of the road: you have full shell access (install missing runtimes with run_command — ${INSTALLERS}), can create projects from scratch with write_file/create_file, write documents with make_document, and search the web for solutions. Continue the task NOW with the best available approach — state your assumption in one line and BUILD it. Do not refuse, do not ask permission to continue.`

/** Follows code that was shown and not written. */
export const UNAPPLIED_CODE_NUDGE =
  '[varova agency gate] Your reply drafts code but you made ZERO tool calls — nothing exists on disk. You are an agent with real file access: apply that code NOW with write_file/edit_file/multi_edit, then verify (build/tests). If the user genuinely only asked a question and no file change is needed, reply with exactly DONE and nothing else.'

/** Follows a bare "DONE" that the run's evidence contradicts. */
export const honestFinishNudge = (detail: string): string =>
  `${SYSTEM_NOTE_PREFIX}[system — completion integrity] You answered "DONE", but the run evidence contradicts that: ${detail} Do NOT claim completion. Either fix the failed step / restore the missing file with a real tool call, or — if it genuinely cannot be fixed — write an HONEST final report stating exactly what failed and what remains unfinished. Reply with "DONE" ONLY after the evidence is clean.`

/** Follows an answer that names a file which nobody has written. */
export const falseDoneNudge = (path: string): string =>
  `${SYSTEM_NOTE_PREFIX}[system — completion integrity] You claimed work was done but no file was written this run. You made ZERO tool calls that wrote anything — nothing exists on disk for ${path}. Call write_file to actually create it, then verify. Do NOT present a claim as completed work; if you genuinely cannot create it, write an honest report of what failed instead.`

/** Follows a turn that ended without a word for the user. */
export const EMPTY_FINAL_NUDGE = `${SYSTEM_NOTE_PREFIX}[system — final answer missing] Your last turn produced NO visible final text — only reasoning, an image, or a bare completion marker. That is not an answer. WRITE the final response NOW in the user's language: a short, concrete summary of what you did, what the verification / screenshot showed, and anything still unfinished. If a completion marker is required, keep it on its own line AFTER the summary. Do NOT call more tools unless something is genuinely broken — just write the final answer.`

/** Stands before a turn that reads the same things once more. */
export const STALL_NUDGE =
  '[system] You are repeating the same tool calls without new progress. Stop. Re-read your todo list, pick a DIFFERENT approach or a narrower step, and continue. If something is blocking you, state the exact error and try one concrete alternative.'

/** Follows turns that changed no file and ran no command. */
export const STAGNANT_NUDGE =
  '[system — stagnation guard] The last several turns produced NO new evidence: no files changed, no commands run. Repeating reasoning is not progress. FORCE a strategy change now: (1) re-read the most relevant file or the error output with read_file / process_output, (2) state ONE new hypothesis about what is wrong, (3) take a concrete step that produces observable evidence (an edit, a build, a test). If you are genuinely blocked, ask the user one precise question with ask_user — do not keep spinning.'

/** Tells a run that has used up its time to come to an end. */
export const timeCapNote = (hours: string): string =>
  `${SYSTEM_NOTE_PREFIX}The run reached its wall-clock cap (${hours}h). Wrap up NOW: finish or safely stop the current step, save any unsaved work, then summarize what is done and what remains. Do not start new work.`

/** Tells the same to a run for which the user will not pay more. */
export const budgetNote = (spentUsd: number, limitUsd: number): string =>
  `${SYSTEM_NOTE_PREFIX}task budget exhausted: $${spentUsd.toFixed(3)} spent, limit $${limitUsd.toFixed(2)}. Wrap up NOW with a short status: what is done, what remains. Do not start new work.`

/** Tells the model how the tests take its edits. */
export function autoVerifyNote(command: string, exitCode: number, tail: string): string {
  const verdict =
    exitCode === 0
      ? 'Verification PASSED — continue with the task.'
      : `Verification FAILED — read the output tail below, fix the failures, then re-run the command yourself to confirm.\n\n${tail}`
  return `${SYSTEM_NOTE_PREFIX}Auto-verify ran \`${command}\` → exit code ${exitCode}. ${verdict}`
}

export const REPEATED_FAILURE_NUDGE =
  'This exact tool call has already failed twice. STOP calling it. Use a DIFFERENT tool (write_file + SVG/CSS) or state the blocker and move on. Repeating it will not work.'

export const TOOL_LOOP_BREAKER_NUDGE =
  'STOP repeating this failing call. Change the arguments using the EXACT fix below, or use a DIFFERENT tool / state the blocker. Repeating unchanged will not work and will stay blocked.'

/** The result of a call whose arguments are no JSON object. */
export const MALFORMED_JSON_MSG = `Your tool_use arguments were invalid JSON. Re-emit the tool call with valid JSON arguments (a single JSON object matching the tool schema, no trailing commas, no comments). EXACT FIX: emit ONLY the tool's argument object — no outer {"tool","args"} wrapper, no extra closing brace, no duplicate copy of the same call. Example: {"path":"report.pdf","content":"..."}. ${TOOL_LOOP_BREAKER_NUDGE}`

export { INTERRUPTED_RESULT } from '../providers/wire/lawful.ts'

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

/** Ends such a conversation where the model itself spoke last. */
export const COMPACT_REQUEST = `${SYSTEM_NOTE_PREFIX}Write the structured summary of this conversation now.`

/** The final answer of a run that was ended before the model wrote one. */
export const silentStopFallback = (reason: string): string =>
  `[system — interrupted] The run stopped because ${reason}. The agent did not write a final summary; all work completed so far is preserved on disk. [system — انقطاع] توقف التشغيل بسبب ${reason} ولم يكتب الوكيل ملخصاً نهائياً؛ العمل المنجز محفوظ على القرص.`
