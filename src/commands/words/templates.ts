/*
 * Builds the runs of five slash commands that do nothing but send a prompt. Each pairs its word
 * with a function from the argument to the prompt. The run made of them passes prompt, images and
 * typed words to the store's sendMessage and returns its result, so the caller learns whether the
 * message went out. Nothing is kept between two runs.
 */
import type { AppStore } from '../../store/appStore.ts'
import type { Run } from '../command.ts'

/** Sends a prompt for what the user has typed. The conversation is named by the typed word, not by the prompt. */
const sending =
  (word: string, promptFor: (argument: string) => string): Run =>
  ({ sendMessage }: AppStore, argument, images) =>
    sendMessage(promptFor(argument), images, `/${word} ${argument}`)

/**
 * The argument never reaches the prompt: "/pr foo" asks for the same as "/pr", and foo stays only
 * in the typed words.
 */
export const pr = sending(
  'pr',
  () =>
    'Draft a pull-request title + description from my current uncommitted changes (git diff). Format: Title, Summary, Changes bulleted, Screenshots/Testing notes sections.',
)

export const changelog = sending(
  'changelog',
  () =>
    'Generate release notes from the last 20 git commits: group by Added/Changed/Fixed, concise bullets, semantic-tone headings, bilingual not needed — match the repo language.',
)

/**
 * An empty argument must fall back too, hence || and not ??, which would leave a gap in the
 * sentence. "src/a.ts" gives "Write focused unit tests for src/a.ts using".
 */
export const tests = sending(
  'tests',
  (target) =>
    `Write focused unit tests for ${target || 'the most test-worthy file changed recently'} using the project's existing test framework and style. Create/update the test file and run the tests.`,
)

export const handoff = sending(
  'handoff',
  () => `Write a session HANDOFF note for whoever continues this work.

Look at the state of the workspace first: git status and diff, and MEMORY.md when there is one. Then cover exactly these five sections:

1) TASK — one line: what was being built or fixed, and why.
2) DONE — the changes made, with their file paths, and which of them are verified (build or tests run and passing).
3) NOT DONE / NEXT — the remaining steps in order, each with the file to touch and how to verify it.
4) HOW TO RUN — the exact commands to install, run and verify the project.
5) WATCH OUT — gotchas found in this session: failing tests, missing environment variables, flaky steps.

Save it as HANDOFF.md in the workspace root, and summarize it in 3 bullets in the chat.`,
)

/**
 * Without an argument, the first line speaks of a task still to be described, so that the
 * interview can begin before there is one.
 */
export const grill = sending(
  'grill',
  (task) => `We are about to work on: ${task || 'the task I am about to describe'}.

Before you write any code, interview me:

- Inspect the workspace first (workspace_map, read_file). Ask only what the codebase cannot answer.
- One question at a time, through the ask_user tool, or in your reply when you have no such tool.
- Each question offers 2 to 4 concrete options, the recommended one first and marked "(Recommended)", plus a free-text alternative.
- Let each answer shape the next question.
- After at most 5 questions, restate the final spec in 5 bullets and start implementing.`,
)
