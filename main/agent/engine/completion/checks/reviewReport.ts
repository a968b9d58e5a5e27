/*
 * Reviews the working diff of a run in review mode and keeps the result as a Markdown file in the
 * workspace. The review uses the run's own model and credentials, and ends with the run's signal.
 * The report is saved first, then announced with its path, and last sent out as an event with the
 * findings. If saving throws, neither the notice nor the event goes out.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { placeInside } from '../../../../services/files/placeInside.ts'
import { renderReviewReportMarkdown } from '../../../gates/review/report.ts'
import { reviewWorkingDiff } from '../../../gates/review/review.ts'
import { whileBeating } from '../../loop/heartbeat.ts'
import { isStopped } from '../fixRound.ts'
import type { Check } from './check.ts'

/** A run in review mode leaves its findings in the workspace. */
export const reviewReport: Check = {
  kind: 'review',
  brokeDown: (reason) => ({
    en: `\n[review report failed: ${reason}]\n`,
    ar: `تعذّر تقرير المراجعة: ${reason}`,
  }),
  isDue: ({ run }) => run.taskMode === 'review',
  async look(work) {
    const { workspace, params, creds, signal, sink } = work.run
    const reviewer = { model: params.model, ...creds }
    const review = await whileBeating(work.run, reviewWorkingDiff(workspace, reviewer, { signal }))
    if (isStopped(work)) return
    // A review that came back without a result is told to the user here, in its own words where it
    // has any; `brokeDown` covers only what throws.
    if (!review.ok) {
      sink.notice('review', {
        en: `\n[review report unavailable: ${review.error ?? 'unknown reason'}]\n`,
        ar: `لا يتوفر تقرير المراجعة: ${review.error ?? 'السبب غير معروف'}`,
      })
      return
    }
    // A review without a summary gets its count instead, such as `4 findings`.
    const { findings, summary = `${findings.length} findings` } = review
    const file = await saveReport(workspace, renderReviewReportMarkdown(review))
    sink.notice('review', {
      en: `\n[review report] ${summary} — saved to ${file}\n`,
      ar: `حُفظ تقرير المراجعة في ${file}: ${summary}`,
    })
    sink.emit({ type: 'review_findings', findings, summary })
  },
}

async function saveReport(workspace: string, report: string): Promise<string> {
  const name = join('.varova', 'reviews')
  // Awaited before anything is created: if it rejects, no folder and no file is written.
  await placeInside(workspace, name)
  const folder = join(workspace, name)
  await mkdir(folder, { recursive: true })
  // Keeps the UTC date and time down to the second. The colons are replaced because Windows does
  // not allow them in file names.
  const stamp = new Date().toISOString().slice(0, 19).replace(/[:T]/g, '-')
  const file = join(folder, `review-${stamp}.md`)
  await writeFile(file, report)
  return file
}
