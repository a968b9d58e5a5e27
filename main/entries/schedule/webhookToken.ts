import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomicSync } from '../../services/files/atomicWrite.ts'
import { logLine } from '../../services/log/log.ts'
import { decode, encryptSecret } from '../../services/settings/secretCodec.ts'

/** While the keystore can't write it down, or can't read what it once wrote: that stays for the next start. */
let held = ''

/** What programs on this machine must know to start a job. It is made with the first use. */
export function webhookToken(): string {
  const file = join(platform().paths.userData(), 'schedules-token')
  const stored = storedIn(file)
  const known = decode(stored)
  if (known && known === stored) keep(file, known)
  if (known) return known
  if (held) return held
  const token = randomUUID().replaceAll('-', '')
  held = token
  // It may only be locked.
  const isLocked = stored !== '' && !platform().keystore.available()
  if (!isLocked) keep(file, token)
  return token
}

function keep(file: string, token: string): void {
  const encrypted = encryptSecret(token)
  held = token
  if (encrypted === null) return
  try {
    writeAtomicSync(file, `${encrypted}\n`)
  } catch (error) {
    logLine('warn', 'varova-schedule', `could not persist schedules-token: ${messageOf(error)}`)
  }
}

function storedIn(file: string): string {
  try {
    return readFileSync(file, 'utf8').trim()
  } catch {
    return ''
  }
}
