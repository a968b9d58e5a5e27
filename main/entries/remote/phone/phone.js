/** @import { PhoneCard } from './wire.ts' */
import { drawCard, drawMessage, drawState, drawWords, part, stayAtEnd } from './draw.js'
import { isArabic, say } from './words.js'

const READ_EVERY_MS = 2000
const PATIENCE_MS = 8000
/** Whoever has seen a card for less has not read it. */
const READ_CARD_MS = 700

/**
 * Pairs the phone when its link brings a code, then shows the desktop for as long as the page is open.
 * @param {Record<string, { en: string, ar: string }>} errorTexts
 */
export function openPhone(errorTexts) {
  const link = new URLSearchParams(location.hash.slice(1))
  let code = link.get('p') ?? ''
  let token = localStorage.getItem('srT') ?? ''
  let device = localStorage.getItem('srD') ?? ''

  let actions = 0
  let failures = 0
  /** @type {() => void} */
  let readNow = () => {}
  /** @type {{ id: string, since: number } | null} */
  let card = null
  /** Where the finger that is down went down, and when. @type {{ id: string | undefined, at: number } | null} */
  let press = null

  /** @param {string} error */
  const reasonOf = (error) => errorTexts[error]?.[isArabic ? 'ar' : 'en'] ?? error

  /** Null when the desktop has not answered. @param {string} path @param {object} [body] */
  async function ask(path, body, method = 'POST') {
    try {
      const response = await fetch(path, {
        method,
        headers: {
          ...(token && { authorization: `Bearer ${token}`, 'x-vavedi-device': device }),
          ...(body && { 'content-type': 'application/json' }),
        },
        ...(body && { body: JSON.stringify(body) }),
        signal: AbortSignal.timeout(PATIENCE_MS),
      })
      // Somebody else has answered the card first: nothing is left to do.
      return response.status === 409 ? { ok: true } : await response.json()
    } catch {
      return null
    }
  }

  async function pair() {
    const reply = await ask('/api/pair', {
      code,
      expiresAt: Number(link.get('e')) || 0,
      account: link.get('a') ?? '',
      name: navigator.userAgent.slice(0, 80) || 'phone',
      platform: navigator.platform || 'unknown',
    })
    // Nobody has seen the code, so it is tried again.
    if (!reply) return drawMessage(say('unreachable'), true)
    code = ''
    if (!reply.ok || !reply.token || !reply.deviceId)
      return drawMessage(reasonOf(reply.error ?? 'unknown'), true)
    token = reply.token
    device = reply.deviceId
    localStorage.setItem('srT', token)
    localStorage.setItem('srD', device)
    // A code works once: the page must not bring it along when it is loaded again.
    history.replaceState(null, '', location.pathname)
    drawMessage(say('connecting'))
  }

  async function read() {
    const before = actions
    const state = await ask('/api/state', undefined, 'GET')
    // What the user has done meanwhile is not in this answer.
    if (before !== actions) return
    if (!state) {
      failures += 1
      if (failures >= 3) showFault(say('unreachable'))
      return
    }
    failures = 0
    // What stands in the field can be sent now.
    if (part('refusal').textContent === say('unreachable')) showRefusal('')
    if (!state.ok) return showFault(reasonOf(state.error ?? 'unauthorized'))
    drawState(state)
    showCard(state.pendingApproval)
  }

  /** What the page knew of the desktop may be wrong by now. @param {string} text */
  function showFault(text) {
    drawMessage(text, true)
    showCard(null)
    part('dot').className = ''
    part('stop').hidden = true
  }

  /** A card on show is left alone, with the place to which its text was scrolled. @param {PhoneCard | null} next */
  function showCard(next) {
    if (card?.id === next?.requestId) return
    card = next && { id: next.requestId, since: performance.now() }
    part('card').hidden = true
    if (next) drawCard(next, (decision) => decide(next.requestId, decision))
  }

  /** A finger may come down on one card and go up on the next. @param {string} requestId @param {string} decision */
  function decide(requestId, decision) {
    // A screen reader clicks without a finger.
    const { id, at } = press ?? { id: requestId, at: performance.now() }
    if (!card || card.id !== requestId || id !== requestId || at - card.since < READ_CARD_MS) return
    for (const button of part('card').querySelectorAll('button')) button.disabled = true
    void act('/api/approve', { requestId, decision }).then((isDone) => {
      // Whatever has come of it, the next state tells it: this card, when it still waits, is drawn anew.
      if (!isDone && card?.id === requestId) showCard(null)
    })
  }

  /** Has the desktop do something, and says why it does not. @param {string} path @param {object} [body] */
  async function act(path, body) {
    actions += 1
    const reply = await ask(path, body)
    actions += 1
    if (!reply) showRefusal(say('unreachable'))
    else showRefusal(reply.ok ? '' : reasonOf(reply.error ?? 'unauthorized'))
    readNow()
    return reply?.ok === true
  }

  /** Above the field. @param {string} text */
  function showRefusal(text) {
    part('refusal').textContent = text
    part('refusal').hidden = !text
  }

  async function send() {
    const field = /** @type {HTMLInputElement} */ (part('text'))
    const text = field.value.trim()
    if (!text || field.readOnly) return
    // It stays until the desktop has it.
    field.readOnly = true
    if (await act('/api/send', { text })) field.value = ''
    field.readOnly = false
  }

  /** One request at a time. */
  async function follow() {
    for (;;) {
      const before = actions
      if (code) await pair()
      if (token && device) await read()
      if (before !== actions) continue
      await new Promise((resolve) => {
        readNow = () => resolve(undefined)
        setTimeout(resolve, READ_EVERY_MS)
      })
    }
  }

  drawWords()
  stayAtEnd()
  if (!code && !(token && device)) drawMessage(say('noCode'), true)
  else if (code && !token) drawMessage(say('waiting'))
  addEventListener('pointerdown', ({ timeStamp }) => {
    press = { id: card?.id, at: timeStamp }
  })
  addEventListener('pointercancel', () => {
    press = null
  })
  addEventListener('click', () => {
    press = null
  })
  // A phone that was in a pocket shows what is true now.
  addEventListener('visibilitychange', () => readNow())
  part('stop').addEventListener('click', () => void act('/api/abort'))
  part('composer').addEventListener('submit', (event) => {
    event.preventDefault()
    void send()
  })
  void follow()
}
