/*
 * Settles on a shell command, runs it through the bridge in the conversation's folder and reports
 * the outcome twice: clipped in a reply, and whole in a panel. A typed argument wins; otherwise
 * the command comes from package.json, and failing that from test files found in the tree. Without
 * a folder or a command it stops with a message before anything runs.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { clipText, fenced } from '../../../shared/base/text.ts'
import type { CmdRunResult } from '../../../shared/bridge/terminal.ts'
import type { TreeEntry } from '../../../shared/workspace/files.ts'
import type { Translate } from '../../i18n/translator.ts'
import { errorTextOf } from '../../lib/errors.ts'
import { joinWorkspacePath } from '../../lib/paths.ts'
import type { AppStore } from '../../store/appStore.ts'
import { ask, bridgeCallOr } from '../../store/bridge.ts'
import { workspaceOf } from '../../store/run/params.ts'
import { inserted, reply, replyAndNotify, showPanel, wordsOf } from '../answer.ts'

/**
 * Two minutes, handed over with the command. A result marked as timed out gets its own verdict.
 */
const DEADLINE_MS = 120_000
/**
 * Limits the reply only; the panel receives the output unclipped.
 */
const SHOWN = 8000

/** Runs the project's tests, or the command that was typed. The exit code alone says how they went. */
export async function run(store: AppStore, argument: string): Promise<void> {
  const { session, workspace, fileTree, notify } = store
  const t = wordsOf(store)
  if (!workspace) return notify(t('slash.test.noWorkspace'))
  const folder = workspaceOf(session, workspace)
  const cmd = argument || (await testCommandOf(folder, fileTree))
  if (!cmd) return replyAndNotify(store, t('slash.test.noScript'))

  reply(store, t('slash.test.running', null, { cmd: inserted(store, cmd) }), 'system-status')
  let result: CmdRunResult
  try {
    result = await ask('cmdRun', cmd, folder, DEADLINE_MS)
  } catch (error) {
    // Reached when the call itself fails. A command that ran and ended badly comes back as a
    // result and goes on to the verdict.
    return replyAndNotify(store, t('slash.test.error', null, { error: errorTextOf(error) }))
  }
  const output = outputOf(result)
  const verdict = verdictOf(result, t)
  reply(store, `${verdict}\n${fenced(clipText(output, SHOWN))}`, 'system-status')
  showPanel(store, { title: cmd, kind: 'test', text: `${verdict}\n\n${output}` }, verdict)
}

async function testCommandOf(folder: string, fileTree: TreeEntry | null): Promise<string> {
  // Parsing an empty text throws, which testScriptOf turns into undefined, so the search moves on
  // to Python.
  const script = testScriptOf(await bridgeCallOr('readFile', '', joinWorkspacePath(folder, 'package.json')))
  if (script) return `npm run ${script}`
  return fileTree && hasPythonTests(fileTree) ? 'python -m pytest -q' : ''
}

function testScriptOf(manifest: string): string | undefined {
  try {
    const { scripts } = JSON.parse(manifest)
    // A blank script counts as absent: with "test" set to " " and "test:unit" filled, the answer
    // is "test:unit".
    const isThere = (name: string) =>
      isRecord(scripts) && typeof scripts[name] === 'string' && scripts[name].trim()
    return ['test', 'test:unit', 'test:ci'].find(isThere)
  } catch {
    return undefined
  }
}

/**
 * Walks down the tree and stops at the first match. The whole name must fit: "test_api.py" and
 * "api_test.py" do, "tests.py" does not.
 */
const hasPythonTests = ({ type, name, children = [] }: TreeEntry): boolean =>
  type === 'file' ? /^(?:test_.*\.py|.*_test\.py|pytest\.ini)$/.test(name) : children.some(hasPythonTests)

function outputOf({ cmd, stdout, stderr, error }: CmdRunResult): string {
  const [out, faults] = [stdout.trim(), stderr.trim()]
  // Why nothing has run, when nothing else says so.
  const reason = !out && !faults && error ? `[${error}]` : ''
  // Empty parts drop out, so no blank lines appear for a silent stream; the command line stays.
  return [`$ ${cmd}`, out, faults && `[stderr]\n${faults}`, reason].filter(Boolean).join('\n')
}

function verdictOf({ ok, timedOut, code, ms }: CmdRunResult, t: Translate): string {
  // Comes before the test of `ok`, so a timeout is never told as a plain pass or failure.
  if (timedOut) return t('slash.test.timeout')
  return ok ? t('slash.test.pass', null, { ms }) : t('slash.test.fail', null, { code: code ?? '?', ms })
}
