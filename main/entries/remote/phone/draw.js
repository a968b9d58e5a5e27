/** @import { PhoneCard, PhoneRow, PhoneState } from './wire.ts' */
import { isArabic, kindName, say } from './words.js'

/** @param {string} id */
export const part = (id) => /** @type {HTMLElement} */ (document.getElementById(id))

/**
 * An element with texts and others inside. What comes from the desktop is never read as markup.
 * @param {string} tag @param {Record<string, string>} attributes @param {(string | Node)[]} inside
 */
function element(tag, attributes, ...inside) {
  const made = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, value)
  made.append(...inside)
  return made
}

/** Gives the page its language. */
export function drawWords() {
  document.documentElement.lang = isArabic ? 'ar' : 'en'
  document.documentElement.dir = isArabic ? 'rtl' : 'ltr'
  part('text').setAttribute('placeholder', say('placeholder'))
  part('text').setAttribute('aria-label', say('placeholder'))
  part('send').setAttribute('aria-label', say('send'))
  for (const name of ['title', 'aria-label']) part('stop').setAttribute(name, say('stop'))
  drawMessage(say('connecting'))
}

/**
 * One text in the middle, in place of the rows.
 * @param {string} text
 */
export function drawMessage(text, isError = false) {
  const message = part('message')
  // A text that is set again is read out again.
  if (message.textContent !== text) message.textContent = text
  message.className = isError ? 'is-error' : ''
  message.hidden = false
  part('rows').hidden = true
}

/** @param {PhoneState} state */
export function drawState({ running, sessionTitle, workspace, messages }) {
  part('dot').className = running ? 'is-lit' : ''
  part('title').textContent = sessionTitle || (running ? say('working') : 'VAVEDI')
  part('folder').textContent = workspace.split(/[\\/]/).findLast(Boolean) ?? ''
  part('stop').hidden = !running
  if (messages.length > 0) drawRows(messages)
  else drawMessage(say(running ? 'working' : 'idle'))
}

/** Keeps the newest row in sight when rows, a card or the keyboard take room, unless the user has scrolled back to read. */
export function stayAtEnd() {
  const feed = part('feed')
  let isAtEnd = true
  feed.addEventListener('scroll', () => {
    isAtEnd = feed.scrollHeight - feed.scrollTop - feed.clientHeight < 80
  })
  const observer = new ResizeObserver(() => {
    if (isAtEnd) feed.scrollTop = feed.scrollHeight
  })
  for (const each of [feed, part('rows')]) observer.observe(each)
}

/** @type {string[]} What stands in the feed, as it came. */
let drawn = []

/** Draws only what is new: a row that somebody reads or marks stays the same. @param {PhoneRow[]} rows */
function drawRows(rows) {
  const list = part('rows')
  const next = rows.map((row) => JSON.stringify(row))
  // The desktop lets the oldest go.
  while (drawn.length > 0 && drawn[0] !== next[0]) {
    drawn.shift()
    list.firstChild?.remove()
  }
  const changed = next.findIndex((row, at) => row !== drawn[at])
  const same = changed < 0 ? next.length : changed
  while (list.childNodes.length > same) list.lastChild?.remove()
  list.append(...rows.slice(same).map(rowOf))
  drawn = next
  list.hidden = false
  part('message').hidden = true
}

const THINKING = '[thinking] '

/** @param {PhoneRow} row */
function rowOf({ role, kind, text, toolName, failed }) {
  if (kind === 'state') return element('li', { class: 'state' })
  const isThought = text.startsWith(THINKING)
  const shown = (isThought ? text.slice(THINKING.length) : text).trim()
  if (role !== 'tool') return element('li', { class: isThought ? 'thinking' : kind, dir: 'auto' }, shown)
  const inside = [...(toolName ? [element('b', {}, toolName)] : []), element('p', {}, shown)]
  const row = element('li', { class: failed ? 'tool is-failed' : 'tool', dir: 'ltr' }, ...inside)
  row.addEventListener('click', () => row.classList.toggle('is-open'))
  return row
}

/**
 * The card with its two buttons.
 * @param {PhoneCard} card @param {(decision: 'once' | 'deny') => void} decide
 */
export function drawCard({ title, titleArabic, kind, preview = '' }, decide) {
  const name = element('span', {}, ` — ${kindName(kind)}`)
  const heading = element('h2', { dir: 'auto' }, isArabic ? titleArabic : title, name)
  const text = element(
    'pre',
    { dir: 'ltr', tabindex: '0' },
    ...(kind === 'write' ? diff(preview) : [preview]),
  )
  const approve = element('button', { type: 'button', class: 'is-main' }, say('approve'))
  const deny = element('button', { type: 'button' }, say('deny'))
  approve.addEventListener('click', () => decide('once'))
  deny.addEventListener('click', () => decide('deny'))
  part('card').replaceChildren(heading, text, element('div', {}, deny, approve))
  part('card').hidden = false
}

/** @param {string} text */
const diff = (text) =>
  text.split(/(?<=\n)/).map((line) => {
    const sign = /^(\+\+\+|---)/.test(line) ? '' : line[0]
    return sign === '+' || sign === '-'
      ? element('span', { class: sign === '+' ? 'is-added' : 'is-removed' }, line)
      : line
  })
