/** Channels from 0 to 255, opacity from 0 to 1. */
export interface Color {
  r: number
  g: number
  b: number
  a: number
}

/**
 * Lengths 5 and 7 pass here and are refused in `colorOfHex`.
 */
const HEX = /^#?([0-9a-f]{3,8})$/
const RGB = /^rgba?\( ?(\d{1,3}) ?[, ] ?(\d{1,3}) ?[, ] ?(\d{1,3})(?: ?[,/] ?([\d.]+))? ?\)$/
const HSL = /^hsla?\( ?(\d{1,3}) ?[, ] ?([\d.]+)% ?[, ] ?([\d.]+)%(?: ?[,/] ?([\d.]+))? ?\)$/

export function parseColorInput(input: string): Color | null {
  const text = input.trim().toLowerCase().replace(/\s+/g, ' ')
  const [, digits] = HEX.exec(text) ?? []
  if (digits) return colorOfHex(digits)
  const [, ...rgb] = RGB.exec(text) ?? []
  const [, ...hsl] = HSL.exec(text) ?? []
  // An opacity left out is undefined in the match and becomes 1. If neither pattern fits, the list
  // is empty and the NaN defaults lead to null below.
  const [x = Number.NaN, y = Number.NaN, z = Number.NaN, opacity = 1] = (rgb.length > 0 ? rgb : hsl).map(
    (part) => Number(part ?? 1),
  )
  // "1.2.3" has the look of a number.
  if (![x, y, z, opacity].every(Number.isFinite)) return null
  const a = Math.min(1, opacity)
  // A hue goes round the wheel, so 480 becomes 120, and percentages stop at 100. RGB channels
  // above 255 are refused instead.
  if (hsl.length > 0) return { ...channelsOfHsl(x % 360, Math.min(100, y) / 100, Math.min(100, z) / 100), a }
  return Math.max(x, y, z) > 255 ? null : { r: x, g: y, b: z, a }
}

function colorOfHex(digits: string): Color | null {
  // Three or four digits are the short form: "f80" becomes "ff8800".
  const full = digits.length < 5 ? digits.replace(/./g, '$&$&') : digits
  if (full.length % 2 === 1) return null
  const [r = 0, g = 0, b = 0, a = 255] = (full.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16))
  return { r, g, b, a: a / 255 }
}

function channelsOfHsl(hue: number, saturation: number, lightness: number) {
  const chroma = (1 - Math.abs(2 * lightness - 1)) * saturation
  /** How much of a colour there is, by how far its own place on the wheel lies from the hue. */
  const channel = (place: number) => {
    // In sixths of the wheel, from 0 to 3; adding 540 keeps the remainder from going negative. For
    // hue 210, green at 120 is 1.5 away, so its share is 0.5. With full saturation and lightness
    // 0.5 that gives 127.5, rounded to 128.
    const distance = Math.abs(((hue - place + 540) % 360) - 180) / 60
    const share = Math.min(1, Math.max(0, 2 - distance))
    return Math.round((lightness - chroma / 2 + chroma * share) * 255)
  }
  return { r: channel(0), g: channel(120), b: channel(240) }
}

/** One colour in the three notations of style sheets. */
export function colorReport({ r, g, b, a }: Color): string {
  const isOpaque = a === 1
  const hex = [r, g, b, ...(isOpaque ? [] : [Math.round(a * 255)])].map((part) =>
    part.toString(16).padStart(2, '0'),
  )
  const rgb = isOpaque ? `rgb(${r}, ${g}, ${b})` : `rgba(${r}, ${g}, ${b}, ${twoDecimals(a)})`
  return `hex: #${hex.join('')}\nrgb: ${rgb}\nhsl: ${rgbToHslStr(r, g, b, a)}`
}

function rgbToHslStr(red: number, green: number, blue: number, a: number): string {
  const [r, g, b] = [red / 255, green / 255, blue / 255]
  const max = Math.max(r, g, b)
  const min = Math.min(r, g, b)
  const range = max - min
  const lightness = (max + min) / 2
  // Both divisors are zero only for black or white, where `range` is zero too and no division
  // happens.
  const saturation = range === 0 ? 0 : range / (lightness > 0.5 ? 2 - max - min : max + min)
  const parts = [
    Math.round(hueOf(r, g, b, max, range) * 60),
    ...[saturation, lightness].map((part) => `${Math.round(part * 100)}%`),
  ].join(', ')
  return a < 1 ? `hsla(${parts}, ${twoDecimals(a)})` : `hsl(${parts})`
}

/** In sixths of the wheel. */
function hueOf(r: number, g: number, b: number, max: number, range: number): number {
  if (range === 0) return 0
  // With less green than blue the quotient is negative; 6 more brings it back onto the wheel. For
  // (255, 0, 1) the hue is 359.76 degrees, which is printed as 360.
  if (max === r) return (g - b) / range + (g < b ? 6 : 0)
  return max === g ? (b - r) / range + 2 : (r - g) / range + 4
}

const twoDecimals = (opacity: number): number => Math.round(opacity * 100) / 100
