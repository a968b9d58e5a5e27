/*
 * Keys and addresses come in by copying: from a page, a mail, a chat in another script. What cannot be seen comes along.
 */

/** A key or an address without blanks and invisible marks, none of which belongs in either. */
export function withoutMarks(value: unknown): string {
  return typeof value === 'string' ? value.replace(/[\s\p{Cc}\p{Cf}]+/gu, '') : ''
}

/** The address that is meant, with its scheme and without "/" at the end; empty for none. */
export function fullAddress(typed: unknown): string {
  const address = withoutMarks(typed).replace(/\/+$/, '')
  if (!address || SCHEME.test(address)) return address
  return `${isAtHome(address) ? 'http' : 'https'}://${address}`
}

/** Whether an address holds a name or a password, which would be stored and shown in the clear. */
export function hasLogin(typed: unknown): boolean {
  const address = fullAddress(typed)
  return withoutLogin(address) !== address
}

export function withoutLogin(address: string): string {
  return address.replace(/^([^/]*\/\/)[^/?#\\]*@/, '$1')
}

const SCHEME = /^[a-z][a-z\d+.-]*:\/\//i

/** Whether an address leads to a server on this very machine. */
export function isOnThisMachine(address: string): boolean {
  const full = fullAddress(address)
  return URL.canParse(full) && THIS_MACHINE.test(new URL(full).hostname)
}

const THIS_MACHINE = /^(localhost|127(\.\d+){3}|0\.0\.0\.0|\[::1?\])$/

/** On this machine or in the home network, where hardly any server has a certificate. */
function isAtHome(address: string): boolean {
  const host = (address.split(/[/?#]/)[0] ?? '').replace(/:\d+$/, '')
  return !host.includes('.') || HOME_NUMBERS.test(host) || HOME_NAMES.test(host)
}

const HOME_NUMBERS = /^(0|10|127|169\.254|192\.168|172\.(1[6-9]|2\d|3[01]))(\.\d+)+$/
const HOME_NAMES = /\.(localhost|local|lan|home|internal|home\.arpa)$/i
