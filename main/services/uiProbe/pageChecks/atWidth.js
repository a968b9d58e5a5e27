// Goes into the probed page as text, and looks at it as it stands at one width. What it returns crosses as JSON.

/** @typedef {{ kind: string, detail: string, count: number }} Finding */

const TEXTS = 'p,span,a,button,h1,h2,h3,h4,h5,h6,li,td,th,label,div'
const MAX_TEXTS = 400
const MAX_SAMPLES = 4
const MIN_FONT_PX = 12
const MIN_CONTRAST = 3

/** @returns {Finding[]} */
export function checkAtWidth() {
  const texts = [...document.body.querySelectorAll(TEXTS)].filter(isText).slice(0, MAX_TEXTS)
  return [...checkOverflow(), ...checkContrast(texts), ...checkTinyText(texts)]
}

/** @returns {Finding[]} */
function checkOverflow() {
  const width = Math.max(document.documentElement.scrollWidth, document.body.scrollWidth)
  if (width <= innerWidth + 1) return []
  const offenders = [...document.body.querySelectorAll('*')]
    .filter((element) => element.getBoundingClientRect().right > innerWidth + 8)
    .slice(0, 3)
    .map((element) => [element.tagName.toLowerCase(), ...[...element.classList].slice(0, 2)].join('.'))
  const detail = `page is ${width}px wide in a ${innerWidth}px viewport; offenders: ${offenders.join(', ')}`
  return [{ kind: 'overflow-x', detail, count: 1 }]
}

/** Whether a person would read it there. @param {Element} element */
function isText(element) {
  if (element.childElementCount > 1 || textOf(element).length < 3) return false
  const { width, height } = element.getBoundingClientRect()
  const { display, visibility, opacity } = getComputedStyle(element)
  return width >= 8 && height >= 5 && display !== 'none' && visibility !== 'hidden' && Number(opacity) > 0.4
}

/** @param {Element[]} texts @returns {Finding[]} */
function checkTinyText(texts) {
  const tiny = texts
    .map((element) => ({ element, size: Number.parseFloat(getComputedStyle(element).fontSize) }))
    .filter(({ size }) => size < MIN_FONT_PX)
    .slice(0, MAX_SAMPLES)
    .map(({ element, size }) => `${size}px: ${quoted(element)}`)
  if (tiny.length === 0) return []
  const detail = `text below ${MIN_FONT_PX}px: ${tiny.join(' | ')}`
  return [{ kind: 'tiny-text', detail, count: tiny.length }]
}

/** @param {Element[]} texts @returns {Finding[]} */
function checkContrast(texts) {
  const pale = texts
    .filter((element) => !standsOnPicture(element))
    .map((element) => ({ element, ratio: contrastOf(element) }))
    .filter(({ ratio }) => ratio < MIN_CONTRAST)
    .slice(0, MAX_SAMPLES)
    .sort((a, b) => a.ratio - b.ratio)
    .map(({ element, ratio }) => `${ratio.toFixed(1)}:1 ${quoted(element)}`)
  if (pale.length === 0) return []
  const detail = `low-contrast text (worst first): ${pale.join(' | ')}`
  return [{ kind: 'contrast', detail, count: pale.length }]
}

/** Nobody can tell then what is behind the letters. @param {Element} element */
const standsOnPicture = (element) =>
  element.closest('img,picture,video,canvas,svg') !== null ||
  withAncestors(element).some((each) => getComputedStyle(each).backgroundImage !== 'none')

/** By WCAG 2. @param {Element} element */
function contrastOf(element) {
  const text = luminance(colourOf(getComputedStyle(element).color).rgb)
  const ground = luminance(groundOf(element))
  return (Math.max(text, ground) + 0.05) / (Math.min(text, ground) + 0.05)
}

/** What shines through from behind an element, down to the white sheet. @param {Element} element */
const groundOf = (element) =>
  withAncestors(element).reduceRight(
    (ground, each) => {
      const { rgb, alpha } = colourOf(getComputedStyle(each).backgroundColor)
      return ground.map((value, i) => (rgb[i] ?? 0) * alpha + value * (1 - alpha))
    },
    [255, 255, 255],
  )

/** The element first, the document's root last. @param {Element} element @returns {Element[]} */
const withAncestors = (element) => [
  element,
  ...(element.parentElement ? withAncestors(element.parentElement) : []),
]

/** @param {number[]} colour */
function luminance(colour) {
  const [r = 0, g = 0, b = 0] = colour.map((value) => {
    const part = value / 255
    return part < 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

/** @typedef {{ rgb: number[], alpha: number }} Colour */

/** @type {Map<string, Colour>} */
const colours = new Map()
const canvas = document.createElement('canvas')
canvas.width = canvas.height = 1
const pencil = canvas.getContext('2d', { willReadFrequently: true })

/** Style sheets have a dozen ways to write a colour. Drawn, each is red, green and blue. @param {string} text */
function colourOf(text) {
  const known = colours.get(text)
  if (known || !pencil) return known ?? { rgb: [0, 0, 0], alpha: 0 }
  pencil.clearRect(0, 0, 1, 1)
  pencil.fillStyle = text
  pencil.fillRect(0, 0, 1, 1)
  const [r = 0, g = 0, b = 0, alpha = 0] = pencil.getImageData(0, 0, 1, 1).data
  const colour = { rgb: [r, g, b], alpha: alpha / 255 }
  colours.set(text, colour)
  return colour
}

/** @param {Element} element */
const textOf = (element) => (element.textContent ?? '').trim()
/** @param {Element} element */
const quoted = (element) => `"${textOf(element).slice(0, 24)}"`
