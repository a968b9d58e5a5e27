import { turnWroteFiles } from '../turnWrites.ts'
import { probePage, type UiQualityReport } from './probe.ts'
import { type Asker, resolveTarget } from './target.ts'

/** Looks at a page, and says what is to be mended. Only "RESULT: PASS" means that it is good as it is. */
export async function checkUi(
  path: string,
  asker: Asker & { sessionId: string; signal: AbortSignal },
): Promise<string> {
  const target = await resolveTarget(path, asker)
  if (target !== null) {
    const { workspace, signal } = asker
    return reportText(await probePage({ target, workspace, signal }))
  }
  if (turnWroteFiles(asker.sessionId))
    return 'ERROR: could not resolve the target. Pass the path of an .html file, a directory containing index.html, or an http(s) URL of the running dev server.'
  return [
    `UI quality report — ${path.slice(0, 200)}`,
    'viewports checked: none',
    'RESULT: PASS (skipped) — the target does not resolve AND this turn wrote no files (denied/failed writes do not count). No UI was produced in this turn: no probe needed, no fix round. If a page SHOULD exist here, write it first, then re-run ui_quality_check.',
  ].join('\n')
}

function reportText({ ok, url, widthsChecked, findings, consoleErrors }: UiQualityReport): string {
  const verdict = ok
    ? [
        'RESULT: PASS — no overflow, contrast, tiny-text, a11y or console issues detected.',
        'Note: PASS means the deterministic floor is met. Look at the page once more with read_image if the design itself matters.',
      ]
    : [
        `RESULT: ${findings.length} issue(s) + ${consoleErrors.length} console error(s). FIX ALL of these:`,
        ...findings.map(({ kind, detail }, i) => `${i + 1}. [${kind}] ${detail}`),
        ...consoleErrors.map((text, i) => `console-error ${i + 1}: ${text}`),
        'Fix every issue above (edit the source), then run ui_quality_check again until it PASSes.',
      ]
  const widths = widthsChecked.join(', ') || 'none'
  return [`UI quality report — ${url}`, `viewports checked: ${widths}`, ...verdict].join('\n')
}
