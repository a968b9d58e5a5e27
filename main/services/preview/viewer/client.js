/*
 * Fills the page around a file that the browser can't show by itself. The page carries this script inline, so nothing
 * in here may end it, and nothing of the file may become markup of its own.
 */

/** @typedef {{ kind: string, ext: string, raw: string, base: string }} ShownFile */

const MOST_CHARS = 2 * 1024 * 1024

/** @param {string} text */
const escapeHtml = (text) => text.replace(/[&<>"']/g, (mark) => `&#${mark.charCodeAt(0)};`)

/** @param {ShownFile} file */
async function showFile(file) {
  const stage = /** @type {HTMLElement} */ (document.getElementById('stage'))
  try {
    const answer = await fetch(file.raw, { credentials: 'omit' })
    if (!answer.ok) throw new Error(`HTTP ${answer.status}`)
    const whole = await answer.text()
    const text = whole.slice(0, MOST_CHARS)
    stage.innerHTML = draw(text, file)
    if (whole.length > text.length) {
      stage.insertAdjacentHTML('beforeend', '<p class="note">— file truncated for preview (first 2 MB) —</p>')
    }
  } catch (error) {
    stage.textContent = `Could not load the file: ${error instanceof Error ? error.message : error}`
  }
}

/** @param {string} text @param {ShownFile} file */
function draw(text, { kind, ext, base }) {
  if (kind === 'markdown')
    return `<article>${drawBlocks(escapeHtml(text.replace(/\0/g, '')), base)}</article>`
  return `<pre>${kind === 'code' ? colour(text, ext) : escapeHtml(ext === 'json' ? indented(text) : text)}</pre>`
}

/** @param {string} text */
function indented(text) {
  try {
    return JSON.stringify(JSON.parse(text), null, 2)
  } catch {
    return text
  }
}

/* Markdown. The text is escaped already: ">" is "&#62;" here. */

const FENCE = /^ {0,3}(`{3,}|~{3,})/
const HEADING = /^ {0,3}(#{1,6}) +(.*?)(?: +#+)? *$/
const RULE = /^ {0,3}([-*_])(?: *\1){2,} *$/
const QUOTE = /^ {0,3}&#62; ?/
const BULLET = /^ {0,3}[-*+] +/
const NUMBER = /^ {0,3}\d+[.)] +/
/** Without its blanks. */
const DELIMITERS = /^\|?:?-{2,}:?(\|:?-{2,}:?)*\|?$/

/** @param {string} escaped @param {string} base */
function drawBlocks(escaped, base) {
  const lines = escaped.split(/\r\n|[\r\n]/)
  let at = 0
  /** The lines from here on that belong together. @param {(line: string) => boolean} belongs */
  const take = (belongs) => {
    const start = at
    while (at < lines.length && belongs(lines[at] ?? '')) at++
    return lines.slice(start, at)
  }
  /** @param {string} text */
  const inline = (text) => drawInline(text, base)
  const isTable = () => lines[at]?.includes('|') && DELIMITERS.test((lines[at + 1] ?? '').replaceAll(' ', ''))
  /** @param {string} line */
  const isBlock = (line) =>
    [/^\s*$/, FENCE, HEADING, RULE, QUOTE, BULLET, NUMBER].some((start) => start.test(line)) || isTable()

  let html = ''
  while (at < lines.length) {
    const line = lines[at] ?? ''
    const fence = FENCE.exec(line)?.[1]
    const [, level = '', heading = ''] = HEADING.exec(line) ?? []
    if (fence) {
      at++
      const end = new RegExp(`^ {0,3}${fence[0]}{${fence.length},} *$`)
      html += `<pre>${take((next) => !end.test(next)).join('\n')}</pre>`
      at++
    } else if (!line.trim()) at++
    else if (level) {
      html += `<h${level.length}>${inline(heading)}</h${level.length}>`
      at++
    } else if (RULE.test(line)) {
      html += '<hr>'
      at++
    } else if (QUOTE.test(line)) {
      const quoted = take((next) => QUOTE.test(next)).map((next) => next.replace(QUOTE, ''))
      html += `<blockquote>${drawBlocks(quoted.join('\n'), base)}</blockquote>`
    } else if (isTable()) {
      at += 2
      const rows = take((next) => next.includes('|') && next.trim() !== '')
      html += `<table><thead>${drawRow(line, 'th', inline)}</thead><tbody>`
      html += `${rows.map((row) => drawRow(row, 'td', inline)).join('')}</tbody></table>`
    } else if (BULLET.test(line) || NUMBER.test(line)) {
      const [mark, list] = BULLET.test(line) ? [BULLET, 'ul'] : [NUMBER, 'ol']
      const items = take((next) => mark.test(next) && !RULE.test(next))
      html += `<${list}>${items.map((item) => `<li>${inline(item.replace(mark, ''))}</li>`).join('')}</${list}>`
    } else {
      const first = at++
      take((next) => !isBlock(next))
      const text = lines.slice(first, at).map((part) => part.trim())
      html += `<p>${inline(text.join(' '))}</p>`
    }
  }
  return html
}

/** @param {string} line @param {string} cell @param {(text: string) => string} inline */
function drawRow(line, cell, inline) {
  const cells = line
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|')
  return `<tr>${cells.map((text) => `<${cell}>${inline(text.trim())}</${cell}>`).join('')}</tr>`
}

/** @param {string} text @param {string} base */
function drawInline(text, base) {
  /** What is drawn already stays as it is, whatever marks it holds. @type {string[]} */
  const kept = []
  /** @param {string} html */
  const keep = (html) => `\0${kept.push(html) - 1}\0`
  /** @param {string} html @returns {string} */
  const restore = (html) => html.replace(/\0(\d+)\0/g, (_, index) => restore(kept[index] ?? ''))
  /** @param {string} url */
  const placed = (url) => (/^(https?:|data:|\/\/)/i.test(url) ? url : base + url.replace(/^\.\//, ''))

  const drawn = text
    .replace(/`([^`]+)`/g, (_, code) => keep(`<code>${code}</code>`))
    .replace(/!\[([^\][\0]*)\]\(([^()\s\0]+)[^()]*\)/g, (_, alt, url) =>
      keep(`<img loading="lazy" alt="${alt}" src="${placed(url)}">`),
    )
    // It leads nowhere: the preview shows this file.
    .replace(
      /\[([^\][]*)\]\(([^()\s\0]*)[^()]*\)/g,
      (_, label, url) => `${keep(`<span class="link" title="${url}">`)}${label}${keep('</span>')}`,
    )
    .replace(/\*\*([^*]+(?:\*[^*]+)*)\*\*/g, '<b>$1</b>')
    .replace(/(?<!\w)__([^_]+(?:_[^_]+)*)__(?!\w)/g, '<b>$1</b>')
    .replace(/\*([^*\s][^*]*)\*/g, '<i>$1</i>')
    .replace(/(?<!\w)_([^_\s][^_]*)_(?!\w)/g, '<i>$1</i>')
  return restore(drawn)
}

/* Colours. */

/** @type {Record<string, string>} */
const KEYWORDS = {
  js: 'var let const function return if else for while do class new import export from default async await try catch finally throw typeof instanceof extends super switch case break continue this null undefined true false delete void yield static get set of in interface type enum implements public private protected readonly as namespace declare keyof abstract satisfies',
  py: 'def return if elif else for while class import from as with try except finally raise lambda None True False async await yield global nonlocal pass break continue in is not and or assert del match case self',
  rs: 'fn let mut pub use mod struct enum impl trait const static if else match loop while for return crate self Self where async move ref dyn unsafe as in break continue type',
  go: 'func package import var const type struct interface map chan go defer if else for range return switch case default break continue select fallthrough nil true false make new len cap',
  c: 'auto break case char const continue default do double else enum extern float for goto if inline int long register return short signed sizeof static struct switch typedef union unsigned void volatile while class public private protected virtual override namespace using template typename new delete this nullptr bool true false catch throw try final abstract implements extends',
  css: 'media import keyframes font-face supports page root from to and not only print screen hover focus before after',
}

/** @type {Record<string, string>} */
const FAMILIES = { ts: 'js', tsx: 'js', jsx: 'js', mjs: 'js', java: 'c', cpp: 'c', h: 'c' }

/** @param {string} code @param {string} ext */
function colour(code, ext) {
  const keywords = new Set((KEYWORDS[FAMILIES[ext] ?? ext] ?? '').split(' '))
  const line = ext === 'py' ? '#' : '//'
  const marks = new RegExp(
    [
      `(?<comment>/\\*[^]*?(?:\\*/|$)|${line}.*)`,
      `(?<string>"(?:[^"\\\\\\n]|\\\\.)*"?|'(?:[^'\\\\\\n]|\\\\.)*'?|\`(?:[^\`\\\\]|\\\\[^])*\`?)`,
      '(?<number>0x[\\da-fA-F]+|\\d+(?:\\.\\d+)?)',
      `(?<keyword>[A-Za-z_$][\\w$${ext === 'css' ? '-' : ''}]*)`,
    ].join('|'),
    'g',
  )
  let html = ''
  let at = 0
  for (const found of code.matchAll(marks)) {
    const [text] = found
    const [kind = ''] = Object.entries(found.groups ?? {}).find(([, part]) => part !== undefined) ?? []
    html += escapeHtml(code.slice(at, found.index))
    const isPlain = kind === 'keyword' && !keywords.has(text)
    html += isPlain ? escapeHtml(text) : `<span class="${kind}">${escapeHtml(text)}</span>`
    at = found.index + text.length
  }
  return html + escapeHtml(code.slice(at))
}

const shown = JSON.parse(document.getElementById('file')?.textContent ?? '{}')
if (/^(markdown|text|code)$/.test(shown.kind)) void showFile(shown)
