// Puts a downloaded version in place when the program starts, and takes it back when it doesn't work. This stands
// outside `dist/`, because that may be what is broken.
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * In the program's folder, `.update/` holds
 *
 *     next/      the version to be put in place, left there by a program that has quit
 *     previous/  the one before, until the new one has opened its window
 *     trial      the number of the process in which the new one was started first
 *     failed/    a version that has been taken back
 *
 * Whatever else lies beside the program stays where it is. A start that is killed in here is taken up by the next.
 * @param {string} folder
 */
export function settleUpdate(folder) {
  const update = join(folder, '.update')
  const next = join(update, 'next')
  const previous = join(update, 'previous')
  const trial = join(update, 'trial')
  try {
    if (existsSync(next)) {
      exchange(folder, next, previous)
      writeFileSync(trial, String(process.pid))
      rmSync(next, { recursive: true })
    } else if (existsSync(previous) && !isRunning(trial)) {
      exchange(folder, previous, join(update, 'failed'))
      rmSync(previous, { recursive: true })
    }
  } catch (error) {
    process.stderr.write(`varova: an update could not be put in place: ${error}\n`)
  }
}

/**
 * Moves all of `from` into the program's folder, and what it replaces to `to`.
 * @param {string} folder @param {string} from @param {string} to
 */
function exchange(folder, from, to) {
  mkdirSync(to, { recursive: true })
  for (const name of readdirSync(from)) {
    const place = join(folder, name)
    if (existsSync(place) && !existsSync(join(to, name))) renameSync(place, join(to, name))
    renameSync(join(from, name), place)
  }
}

/** A second launch must not take away what the first is just starting. @param {string} trial */
function isRunning(trial) {
  if (!existsSync(trial)) return false
  try {
    return process.kill(Number(readFileSync(trial, 'utf8')), 0)
  } catch (error) {
    return /** @type {NodeJS.ErrnoException} */ (error).code === 'EPERM'
  }
}
