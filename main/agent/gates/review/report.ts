/*
 * Renders a review result as Markdown: a timestamped heading, the summary, an error line if the
 * review failed, then a table with one row per finding, or a sentence when there are none.
 */
import type { ReviewResult } from '../../../../shared/bridge/agent.ts'

/** A review as a file to keep. */
export function renderReviewReportMarkdown({ ok, findings, summary, error }: ReviewResult): string {
  return [
    `# Review report — ${new Date().toISOString()}`,
    '',
    `**Summary:** ${summary ?? (findings.length > 0 ? `${findings.length} findings` : 'clean')}`,
    ...(!ok && error ? [`**Error:** ${error}`] : []),
    '',
    ...(findings.length === 0
      ? ['No findings — the working diff looks clean.']
      : [
          '| Severity | File | Line | Note |',
          '| --- | --- | --- | --- |',
          ...findings.map(
            ({ severity, file, line, note }) =>
              `| ${severity} | ${cell(file)} | ${line ?? ''} | ${cell(note)} |`,
          ),
        ]),
    '',
  ].join('\n')
}

/**
 * A bare pipe would end the cell early, and a line break would end the row.
 */
const cell = (text: string): string => text.replaceAll('|', '\\|').replace(/\r?\n/g, ' ')
