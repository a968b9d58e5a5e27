/*
 * Offers to install a language server that did not start, and reports whether a new start is worth
 * trying. Control runs through a series of early exits: an earlier outcome, a server without an
 * install command, a refusal, and at last the exit code of the command. Outcomes are kept per
 * language in a JSON file in the user data folder, while notices go out through the tool context.
 */
import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { localize } from '../../../../shared/run/vocabulary.ts'
import { platform } from '../../../platform/index.ts'
import { jsonStore } from '../../../services/files/jsonStore.ts'
import { logLine } from '../../../services/log/log.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { runCaptured } from '../../../services/shell/captured.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { heuristicSentence, type ServerSpec } from './servers.ts'

const MAX_CAUSE = 300
/**
 * Limits what is captured of the installer's output; only its exit code is used here.
 */
const MAX_OUTPUT = 20_000

/** What came of installing a language's server. Once tried, it is never offered again. */
const outcomes = jsonStore<Record<string, unknown>>(
  () => join(platform().paths.userData(), 'lsp-autoinstall-v1.json'),
  (raw) => (isRecord(raw) ? raw : null),
  () => ({}),
)

/** For a server that does not start: offers to install it. True when that was done, and another start may help. */
export async function maybeInstall(spec: ServerSpec, ctx: ToolContext, cause: string): Promise<boolean> {
  const { lang, language, command, install, installHint, externalBinary } = spec
  if (ctx.denyHint || outcomes.read()[lang]) return false
  // Callers bring both languages. The hint for installing by hand is added here to the Arabic
  // text, while the English one has to contain it already and gets the heuristic sentence instead.
  const notice = (en: string, ar: string) => {
    const said = { en: `${en} ${heuristicSentence()}`, ar: `${ar} ثبّته بنفسك: ${ltr(installHint)}` }
    ctx.emit({ type: 'sys_notice', kind: 'lsp', text: localize(said, getSettings().language) })
  }
  const byHand = `Install manually: ${installHint}.`
  if (!install) {
    const external = externalBinary ? ` External binary required: ${externalBinary}` : ''
    notice(
      `${language} server (${command}) is not auto-installed. ${byHand}${external}`,
      `لا يمكن تثبيت خادم اللغة ${ltr(command)} تلقائياً.`,
    )
    return false
  }
  // A refusal is not remembered, unlike the result of a run: the next failed start asks again.
  if (!(await isAllowed(lang, install.command, ctx, cause))) {
    notice(`Auto-install declined for ${lang}. ${byHand}`, `لم يُسمح بتثبيت خادم اللغة ${ltr(command)}.`)
    return false
  }
  const { exitCode } = await runCaptured(install.command, installFolder(), install.timeoutMs, {
    signal: ctx.signal,
    maxOutput: MAX_OUTPUT,
  })
  // Failure is kept as well as success, and either one makes the check at the top return false
  // from then on.
  remember(lang, exitCode === 0 ? 'ok' : 'failed')
  if (exitCode !== 0)
    notice(
      `LSP auto-install failed (exit ${exitCode}). ${byHand}`,
      `فشل تثبيت خادم اللغة ${ltr(command)} (رمز الخروج ${exitCode}).`,
    )
  return exitCode === 0
}

/** Commands stay as they are among words that run the other way. */
const ltr = (text: string): string => `\u2066${text}\u2069`

/** Installers take settings from the folder that they run in, such as where packages come from. */
const installFolder = (): string => platform().paths.home()

/**
 * Shows the exact command, the folder it runs in and the start failure, cut to 300 characters. An
 * approval that throws counts as a no, so nothing is installed without a clear yes.
 */
async function isAllowed(lang: string, command: string, ctx: ToolContext, cause: string): Promise<boolean> {
  try {
    return await ctx.approve({
      kind: 'command',
      title: `Install language server: ${lang}`,
      detail: [
        command,
        `Reason: ${cause.slice(0, MAX_CAUSE)}`,
        'This installs a global tool on this machine (one time only).',
      ].join('\n'),
      payload: { command, cwd: installFolder() },
      force: true,
    })
  } catch {
    return false
  }
}

function remember(lang: string, outcome: 'ok' | 'failed'): void {
  try {
    // Spreading what is known keeps the outcomes of the other languages.
    outcomes.change((known) => ({ ...known, [lang]: outcome }))
  } catch (error) {
    // Only logged, so that a finished installation still returns its result to the caller.
    logLine('warn', 'lsp', `the outcome of installing a server could not be kept: ${messageOf(error)}`)
  }
}
