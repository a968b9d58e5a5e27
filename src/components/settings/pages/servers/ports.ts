import { clamp } from '../../../../../shared/settings/readers.ts'
import type { Text } from '../../../../i18n/dictionary.ts'

const [MIN, MAX] = [1024, 65_535]

/** What a typed port means. `port` is the one that is in force. */
export interface PortRules {
  /** Where a step begins. */
  start(typed: string, port: number): number
  /** What leaving the field sends. Null sends nothing and puts the old port back. */
  sent(typed: string, port: number): number | null
}

const isPort = (typed: string): boolean => Number(typed) >= MIN && Number(typed) <= MAX

export const portAfter = (start: number, step: number): number => clamp(start + step, MIN, MAX)

export const API_DEFAULT_PORT = 47_777

/** Scripts know the port of the control API: it moves only to one that was typed out. */
export const API_PORT: PortRules = {
  start: (typed, port) => (isPort(typed) ? Number(typed) : port),
  sent: (typed, port) => (isPort(typed) && Number(typed) !== port ? Number(typed) : null),
}

export const REMOTE_DEFAULT_PORT = 48_888

/** Phones are told theirs: whatever was typed becomes the nearest that will do. */
export const REMOTE_PORT: PortRules = {
  start: (typed) => Number(typed) || REMOTE_DEFAULT_PORT,
  sent: (typed) => clamp(Number(typed) || REMOTE_DEFAULT_PORT, MIN, MAX),
}

/** Why a server of ours does not listen. It says so in English, for scripts. */
export const faultText = (said: string): Text =>
  said.startsWith('port in use') ? { en: said, ar: 'المنفذ مستخدم — اختر منفذاً آخر' } : said
