/*
 * Builds the HTML shell that previews are drawn in, with the styles inlined, and words byte counts
 * for people. The title is escaped here, but the body goes in as it stands, so callers escape what
 * they put there.
 */
import { escapeHtml } from '../../../../shared/base/text.ts'
import styles from '../viewer/pages.css?raw'

/** One whole page of ours, which asks for nothing outside itself. */
export const drawnPage = (title: string, body: string): string => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
<style>${styles}</style>
</head>
<body>${body}</body>
</html>
`

const UNITS = ['KB', 'MB', 'GB']

/** "512 B", "1.5 KB", "120 MB". */
export function humanSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return '?'
  if (bytes < 1024) return `${bytes} B`
  let size = bytes / 1024
  let unit = 0
  // Stops at the last unit, so 5 TB reads "5120 GB".
  for (; size >= 1024 && unit < 2; unit++) size /= 1024
  return `${size >= 100 ? Math.round(size) : Number(size.toFixed(1))} ${UNITS[unit]}`
}
