// Goes into the agent's pages as text. Each function stands for one call; what it returns crosses as JSON.

const INTERACTIVE =
  'a[href],button,input:not([type=hidden]),select,textarea,[role=button],[role=link],[role=tab],[onclick],summary,iframe'
const OUT_OF_RANGE = { error: 'ref out of range — take a fresh browser_snapshot' }

/** What a number means to the model: the place among these, counted anew each time. @returns {any[]} */
const visibleElements = () =>
  [...document.querySelectorAll(INTERACTIVE)].filter((element) => {
    const { offsetWidth, offsetHeight } = /** @type {HTMLElement} */ (element)
    return offsetWidth > 0 || offsetHeight > 0 || element.getClientRects().length > 0
  })

/** What a person would read there. @param {any} element @returns {string} */
const shownText = (element) =>
  // biome-ignore lint/performance/useDomNodeTextContent: scripts, styles and hidden parts don't count
  element?.innerText ?? ''

/** @param {...unknown} texts */
const firstText = (...texts) => String(texts.find(Boolean) ?? '').trim()

/** @param {number} cap */
export function listElements(cap) {
  return visibleElements()
    .slice(0, cap)
    .map((element, i) => ({
      i,
      tag: element.tagName.toLowerCase(),
      kind: element.getAttribute('type') || element.getAttribute('role') || '',
      text: firstText(
        shownText(element).trim(),
        element.value,
        element.placeholder,
        element.getAttribute('aria-label'),
        element.getAttribute('name'),
      ).slice(0, 90),
      value: String(element.value ?? '').slice(0, 60),
      href: typeof element.href === 'string' ? element.href.slice(0, 200) : null,
    }))
}

/** @param {number} ref */
export function clickElement(ref) {
  const element = visibleElements()[ref]
  if (!element) return OUT_OF_RANGE
  element.scrollIntoView({ block: 'center' })
  const tag = element.tagName.toLowerCase()
  const label = firstText(shownText(element).trim(), element.value, element.getAttribute('aria-label'), tag)
  // An element of a drawing has no click of its own.
  if (element.click) element.click()
  else element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  return { tag, label: label.slice(0, 80) }
}

/** @param {number} ref */
export function focusElement(ref) {
  const element = visibleElements()[ref]
  if (!element) return OUT_OF_RANGE
  element.scrollIntoView({ block: 'center' })
  element.focus()
  return { tag: element.tagName.toLowerCase() }
}

/**
 * Makes the field hold exactly this text. Frameworks watch the element's own setter, and would miss a value that goes
 * through it: so it goes past them, and the event tells them.
 * @param {number} ref @param {string} text
 */
export function setValue(ref, text) {
  const element = visibleElements()[ref]
  if (!element) return OUT_OF_RANGE
  if (!('value' in element)) return {}
  writeValue(element, text)
  element.dispatchEvent(new Event('input', { bubbles: true }))
  return {}
}

/** @param {any} element @param {string} value */
function writeValue(element, value) {
  const setter = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(element), 'value')?.set
  if (setter) setter.call(element, value)
  else element.value = value
}

/** @param {number} ref */
export function submitForm(ref) {
  const element = visibleElements()[ref]
  if (!element) return OUT_OF_RANGE
  const form = element.form ?? element.closest('form')
  if (form?.requestSubmit) form.requestSubmit()
  else if (form) form.submit()
  else
    element.dispatchEvent(
      new KeyboardEvent('keydown', {
        key: 'Enter',
        code: 'Enter',
        keyCode: 13,
        bubbles: true,
        cancelable: true,
      }),
    )
  return {}
}

/** @param {number} ref @param {string} value */
export function chooseByRef(ref, value) {
  const element = visibleElements()[ref]
  return element ? chooseOption(element, value, '') : OUT_OF_RANGE
}

/** @param {string} selector @param {string} value @param {string} label */
export function chooseBySelector(selector, value, label) {
  const element = document.querySelector(selector)
  return element ? chooseOption(element, value, label) : { error: `no element matches ${selector}` }
}

/** @param {any} select @param {string} value @param {string} label */
function chooseOption(select, value, label) {
  if (select.tagName !== 'SELECT')
    return { error: `element is <${select.tagName.toLowerCase()}>, not a <select>` }
  /** @type {HTMLOptionElement[]} */
  const options = [...select.options]
  /** @param {HTMLOptionElement} option */
  const textOf = ({ text }) => text.trim()
  const wanted = label.trim()
  const option =
    (value && options.find((one) => one.value === value)) ||
    (wanted &&
      (options.find((one) => textOf(one) === wanted) ??
        options.find((one) => textOf(one).toLowerCase() === wanted.toLowerCase())))
  if (!option) {
    const asked = [value && `value=${value}`, label && `label=${label}`].filter(Boolean).join(' / ')
    const shown = options.slice(0, 20).map((one) => ({ value: one.value, label: textOf(one) }))
    return { error: `no <option> matches ${asked}`, options: shown }
  }
  const previous = select.value
  writeValue(select, option.value)
  select.dispatchEvent(new Event('input', { bubbles: true }))
  select.dispatchEvent(new Event('change', { bubbles: true }))
  return { value: option.value, text: textOf(option), previous, count: options.length }
}

/** @param {number} cap */
export const readText = (cap) => shownText(document.body).slice(0, cap)

/** Where the page is, and whether what is waited for is there. @param {string} selector @param {string} text */
export const lookFor = (selector, text) => ({
  url: location.href,
  isThere:
    (!selector || document.querySelector(selector) !== null) &&
    (!text || shownText(document.body).includes(text)),
})

/** Null on the browser's own page for an address without an answer. */
export const pageTitle = () => (location.protocol === 'chrome-error:' ? null : document.title)
