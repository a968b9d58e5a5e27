/*
 * Probes a page that the run has touched, or one that its styles belong to, with the
 * `ui_quality_check` tool. `writtenPage` picks the file, and `shownPage` decides whether to open
 * it directly or through the server of the project around it. No page, or a project without a
 * known server, means that the check is not due. Anything but a clear pass goes to `fixRound` with
 * the start of the tool's output.
 */
import { existsSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { parseRecord } from '../../../../../shared/base/parseRecord.ts'
import { folderText } from '../../../../services/files/folderFile.ts'
import { foldersUp } from '../../../../services/files/foldersUp.ts'
import { agentServers } from '../../../../services/preview/dev/agentServers.ts'
import { detectFramework } from '../../../../services/preview/dev/plan.ts'
import { slots } from '../../../../services/preview/slots.ts'
import { executeTool } from '../../../tools/dispatch.ts'
import { browserAvailable } from '../../../web/browser/context.ts'
import { whileBeating } from '../../loop/heartbeat.ts'
import type { Run } from '../../run/run.ts'
import { makeCtx } from '../../run/toolContext.ts'
import { fixRound, isStopped, mayFix } from '../fixRound.ts'
import type { Check } from './check.ts'

const SHOWN_CHARS = 4000

/** Looks at the page that the run has written, unless the model has done so by itself. */
export const uiQuality: Check = {
  kind: 'uiq',
  brokeDown: (reason) => ({
    en: `[ui-quality gate failed: ${reason}]`,
    ar: `تعذّر فحص جودة الواجهة: ${reason}`,
  }),
  // The plain conditions come first, because `shownPage` reads the disk. A single earlier call of
  // the tool in this run, whatever its result, is enough to skip the check.
  isDue: ({ run }) =>
    run.mode !== 'plan' &&
    process.env.VAROVA_SKIP_UI_GATE !== '1' &&
    browserAvailable() &&
    !run.evidence.toolUsage.has('ui_quality_check') &&
    shownPage(run) !== null,
  async look(work) {
    const { run } = work
    const shown = shownPage(run)
    // Looked up again since `isDue`, and the file or server may have gone in between.
    if (!shown) return
    run.sink.notice('uiq', {
      en: `\n[ui-quality] probing ${basename(shown.page)} at 390/820/1366px…\n`,
      ar: `يفحص الوكيل الصفحة ${basename(shown.page)} بعرض 390 و820 و1366 بكسل…`,
    })
    const args = JSON.stringify({ path: shown.address })
    const { ok, output } = await whileBeating(run, executeTool('ui_quality_check', args, makeCtx(run)))
    if (isStopped(work)) return
    // Both are needed: a call that succeeds may still report issues in its output.
    if (ok && output.includes('RESULT: PASS')) {
      run.sink.notice('uiq', { en: '\n[ui-quality pass]\n', ar: 'اجتازت الواجهة فحص الجودة.' })
      return
    }
    const isMended = mayFix(work)
    run.sink.notice('uiq', {
      en: `\n[ui-quality issues found${isMended ? ' — starting one fix round' : ''}]\n`,
      ar: `ظهرت مشكلات في جودة الواجهة${isMended ? '، وتبدأ جولة إصلاح واحدة' : ''}.`,
    })
    await fixRound(
      work,
      `[ui quality gate] An automated visual probe checked the UI you just wrote and found issues (overflow / contrast / tiny text / missing alt or viewport / console errors):\n\n${output.slice(0, SHOWN_CHARS)}\n\nFix EVERY reported issue in the source, then run ui_quality_check yourself and keep fixing until it reports PASS.`,
    )
  },
}

/** What to look at, and where; null when there is nothing to see. */
function shownPage(run: Run): { page: string; address: string } | null {
  const page = writtenPage(run)
  if (!page) return null
  // Searches from the page's folder within the workspace. For `web/index.html`, a
  // `web/package.json` with a known framework makes `web` the project.
  const project = foldersUp(dirname(page), run.workspace).find(isBuilt)
  // The project's own server puts the page together. As a file it would be empty, and full of errors.
  const address = project ? addressOf(project) : page
  // A built project whose server has no address yields null here and does not fall back to the
  // bare file.
  return address ? { page, address } : null
}

/**
 * A `package.json` that cannot be read as a record, or in which no framework is found, leaves the
 * page a plain file.
 */
function isBuilt(folder: string): boolean {
  const project = parseRecord(folderText(folder, 'package.json'))
  return project !== null && detectFramework(folder, project) !== undefined
}

/** Where a project's server has answered, whoever has started it. */
function addressOf(project: string): string | undefined {
  // The preview slot is asked first, then the servers that the agent started. In both cases the
  // folder must equal the project's exactly; a server started in a parent folder does not count.
  const { dev } = slots
  if (dev?.workspace === project && dev.url) return dev.url
  return agentServers().find(({ cwd }) => cwd === project)?.url
}

/** The first page that the run has written, or else the one that shows its styles. */
function writtenPage({ workspace, evidence }: Run): string | undefined {
  // Files that were touched and later deleted drop out here.
  const files = [...evidence.touchedFiles].map((file) => resolve(workspace, file)).filter(existsSync)
  const page = files.find((file) => /\.html?$/i.test(file))
  // Any HTML file wins over a style sheet, even one touched earlier.
  if (page) return page
  const sheets = files.filter((file) => /\.css$/i.test(file))
  // For `css/site.css` the candidates are an `index.html` beside the sheet and those in the
  // folders that `foldersUp` adds up to the workspace.
  const indexes = sheets.flatMap((sheet) => foldersUp(dirname(sheet), workspace))
  return indexes.map((folder) => join(folder, 'index.html')).find(existsSync)
}
