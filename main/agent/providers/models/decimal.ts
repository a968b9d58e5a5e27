/**
 * Exact money. Prices stay decimal texts and costs are counted in whole units of 10^-12 US dollars, because a token
 * can cost less than a floating-point sum of thousands of them would keep apart.
 */

/** The value n × 10^-scale, without a trailing zero in n while the scale is above 0. */
export interface ExactDecimal {
  n: bigint
  scale: number
}

const ZERO_DEC: ExactDecimal = { n: 0n, scale: 0 }
const USD_SCALE = 12
const USD_SCALE_BIG = 10n ** BigInt(USD_SCALE)
/** More than any number's text holds. Beyond it a short text such as "1e999999999" would fill the memory. */
const MOST_EXPONENT = 400

export function parseDecimal(value: string | number | null | undefined): ExactDecimal | null {
  const [mantissa = '', ...exponents] = String(value ?? '')
    .trim()
    .split(/e/i)
  const exponent = Math.trunc(Number(exponents.join('e')))
  const parts = /^([+-]?)(\d*)\.?(\d*)$/.exec(mantissa)
  if (!parts || !/\d/.test(mantissa) || !(Math.abs(exponent) <= MOST_EXPONENT)) return null
  const [, sign, whole = '', fraction = ''] = parts
  const scale = fraction.length - exponent
  const digits = BigInt(whole + fraction + '0'.repeat(Math.max(0, -scale)))
  return digits === 0n
    ? ZERO_DEC
    : shortened({ n: sign === '-' ? -digits : digits, scale: Math.max(0, scale) })
}

export function decimalToString(decimal: ExactDecimal): string {
  const { n, scale } = shortened(decimal)
  const digits = String(n < 0n ? -n : n).padStart(scale + 1, '0')
  const whole = digits.slice(0, digits.length - scale)
  return `${n < 0n ? '-' : ''}${whole}${scale > 0 ? `.${digits.slice(-scale)}` : ''}`
}

function shortened({ n, scale }: ExactDecimal): ExactDecimal {
  let [digits, places] = [n, scale]
  while (places > 0 && digits % 10n === 0n) {
    digits /= 10n
    places--
  }
  return { n: digits, scale: places }
}

export function perMillionToPerToken(price: string | number): string | null {
  return changed(price, ({ n, scale }) => ({ n, scale: scale + 6 }))
}

/** Reading from the prompt cache costs a tenth of fresh input, writing to it a quarter more than that input. */
export function deriveCacheRate(perToken: string | null, kind: 'read' | 'write'): string | null {
  return changed(perToken, ({ n, scale }) =>
    kind === 'read' ? { n, scale: scale + 1 } : { n: n * 125n, scale: scale + 2 },
  )
}

function changed(
  price: string | number | null,
  change: (decimal: ExactDecimal) => ExactDecimal,
): string | null {
  const decimal = parseDecimal(price)
  return decimal && decimal.n >= 0n ? decimalToString(change(decimal)) : null
}

/** What the tokens cost at a price per token, in units of 10^-12 US dollars, half a unit rounding up. */
export function costScaled(tokens: number, perToken: string | null): bigint {
  const price = parseDecimal(perToken)
  if (!price || price.n <= 0n) return 0n
  const numerator = clampTokens(tokens) * price.n * USD_SCALE_BIG
  const denominator = 10n ** BigInt(price.scale)
  return (2n * numerator + denominator) / (2n * denominator)
}

function clampTokens(tokens: number): bigint {
  return Number.isFinite(tokens) && tokens > 0 ? BigInt(Math.floor(tokens)) : 0n
}

export function scaledToUsd(scaled: bigint): number {
  return Number(scaled) / 10 ** USD_SCALE
}
