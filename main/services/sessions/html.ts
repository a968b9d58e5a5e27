/*
 * Turns a session record into a complete HTML document held in one string, with its style sheet
 * and pictures inside. The facts and the rows are built first and then set into the page template;
 * each message goes through `htmlRow`, which picks its look and wraps it with `block`. Text from
 * the session has to pass `escapeHtml` on the way, because the template and `block` insert what
 * they get as it is.
 */
import { escapeHtml } from '../../../shared/base/text.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'

/** A conversation as one page that needs nothing from elsewhere. Every text reads in the direction of its own script. */
export function renderSessionHtml(session: SessionRecord, exportedAt: number): string {
  const { id, createdAt, updatedAt, workspace, model, messages } = session
  const title = escapeHtml(session.title || 'Untitled')
  // Entries without a value are left out of the page, such as a missing workspace. The count is
  // made a string so that "0" still shows, where the number 0 would be filtered out. Missing times
  // show as a dash.
  const facts = {
    Session: id,
    Created: timeText(createdAt),
    Updated: timeText(updatedAt),
    Workspace: workspace,
    Model: model,
    Messages: `${messages.length}`,
  }
  const rows = messages.map(htmlRow).join('\n')
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title} — VAVEDI session</title>
<style>${STYLE}</style>
</head>
<body>
<main>
<h1 dir="auto">${title}</h1>
<dl>
${Object.entries(facts)
  .filter(([, value]) => value)
  .map(([label, value = '']) => `<div><dt>${label}</dt><dd dir="auto">${escapeHtml(value)}</dd></div>`)
  .join('\n')}
</dl>
${rows || '<p class="empty">(empty transcript)</p>'}
<footer>Exported from Varova · ${timeText(exportedAt)}</footer>
</main>
</body>
</html>
`
}

function htmlRow(row: ChatMessage): string {
  const { kind, role, toolName = '', resultOk, model, content } = row
  const text = escapeHtml(content)
  // The kind is looked at before the role, so tool rows don't end up as something the assistant
  // said. Their text is set left to right, whatever the script of the conversation.
  if (kind === 'tool_call')
    return block('tool', `TOOL · ${escapeHtml(toolName || 'tool')}`, `<pre dir="ltr">${text}</pre>`)
  if (kind === 'tool_result') {
    // Just an explicit false counts as a failure; a result that carries no `resultOk` is shown as
    // OK.
    const [look, outcome] = resultOk === false ? ['err', 'ERROR'] : ['ok', 'OK']
    const tag = `RESULT · ${escapeHtml(toolName || 'result')} · ${outcome}`
    return block(`tool ${look}`, tag, `<pre dir="ltr">${text}</pre>`)
  }
  const said = `<div class="text" dir="auto">${text}</div>${picturesOf(row)}`
  if (role === 'user') return block('user', 'YOU', said)
  // 'error' can stand where a model's name would, and it gets no label.
  const speaker = model && model !== 'error' ? ` <span class="model">${escapeHtml(model)}</span>` : ''
  return block('assistant', `VAROVA${speaker}`, said)
}

/**
 * Takes finished HTML for `tag` and `content`; callers escape their text beforehand.
 */
const block = (look: string, tag: string, content: string): string =>
  `<section class="row ${look}"><p class="tag">${tag}</p>${content}</section>`

/** Those that the page holds itself: an address elsewhere would tell who reads it. */
function picturesOf({ images }: ChatMessage): string {
  // Allows for stored data of another shape: anything but an array counts as no pictures, and
  // entries are made strings before the test.
  const own = (Array.isArray(images) ? images : []).filter((url) => `${url}`.startsWith('data:'))
  return own.map((url) => `<img class="shot" src="${escapeHtml(url)}" alt="attachment">`).join('')
}

/** To the second, such as "2026-05-03 09:30:00 UTC". */
function timeText(time: number): string {
  // Zero, a missing time and NaN all fail the comparison and give the dash, where `toISOString`
  // would throw on an invalid date. 1000 gives "1970-01-01 00:00:01 UTC".
  return time > 0 ? `${new Date(time).toISOString().slice(0, 19).replace('T', ' ')} UTC` : '—'
}

/**
 * The class names are those that `htmlRow`, `block` and `picturesOf` write. Order matters for the
 * tags: `.ok .tag` and `.err .tag` weigh the same as `.tool .tag` and win because they come later.
 * The coloured edge uses the inline-start side, so it follows the text direction, and `pre-wrap`
 * keeps the line breaks of messages.
 */
const STYLE = `
:root { color-scheme: light; font: 15px/1.6 system-ui, "Segoe UI", "Noto Sans", "Noto Sans Arabic", sans-serif }
* { box-sizing: border-box }
body { margin: 0; background: #f4f5f6; color: #20262a }
main { max-width: 860px; margin: auto; padding: 48px 20px }
h1 { margin: 0 0 16px; font-size: 26px; line-height: 1.3; overflow-wrap: anywhere }
dl { display: flex; flex-wrap: wrap; gap: 8px 28px; margin: 0 0 28px; font-size: 13px }
dt { color: #667077 }
dd { margin: 0; overflow-wrap: anywhere }
.row { margin: 12px 0; padding: 14px 18px; background: #fff; border: 1px solid #dfe3e5; border-radius: 10px;
  border-inline-start-width: 3px }
.user { border-inline-start-color: #3b6fb5 }
.assistant { border-inline-start-color: #2f8a6b }
.tag { margin: 0 0 6px; font-size: 11px; font-weight: 600; letter-spacing: .06em; color: #667077 }
.model { margin-inline-start: 6px; font-weight: 400; letter-spacing: 0 }
.text { white-space: pre-wrap; overflow-wrap: anywhere }
.tool { background: #23292d; color: #dde3e6; border-color: #23292d; border-inline-start-color: #7b878e }
.tool .tag { color: #a5b0b6 }
.ok .tag { color: #7fcfa6 }
.err .tag { color: #f0a58f }
pre { margin: 0; font: 12px/1.5 ui-monospace, Menlo, Consolas, monospace; white-space: pre-wrap; overflow-wrap: anywhere }
.shot { display: block; max-width: 100%; max-height: 320px; margin-top: 10px; border-radius: 6px }
.empty, footer { color: #667077; text-align: center }
footer { margin-top: 32px; font-size: 12px }
`
