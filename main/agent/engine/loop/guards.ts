import { traitOf } from '../../../../shared/tools/traits.ts'
import { STAGNANT_NUDGE, STALL_NUDGE, timeCapNote } from '../../prompts/engineTexts.ts'
import type { ProviderToolCall } from '../../providers/types.ts'
import type { Run } from '../run/run.ts'
import { runWallClockCapMs, timeCapGraceMs } from '../runLimits.ts'
import { type Loop, say } from './loopState.ts'

/** Whether the run has taken longer than it may: it can still sum up, and begins nothing new. */
export const isPastTimeCap = (run: Run): boolean => overtimeMs(run) > 0

/** 0 or less while the run is in time. */
function overtimeMs({ startedAt }: Run): number {
  const cap = runWallClockCapMs()
  return cap === 0 ? 0 : Date.now() - startedAt - cap
}

/** Tells a run past its cap to wrap up, once a pass. True when it has spent what it got for that, too. */
export function isOutOfTime(run: Run, loop: Loop): boolean {
  const overtime = overtimeMs(run)
  if (overtime <= 0) return false
  if (loop.timeNoted) {
    if (overtime <= timeCapGraceMs()) return false
    run.sink.notice('sys', {
      en: '\n[time cap] grace period over — ending the run\n',
      ar: 'انتهت المهلة الأخيرة، ويتوقف التشغيل.',
    })
    return true
  }
  loop.timeNoted = true
  const hours = (runWallClockCapMs() / 3_600_000).toFixed(1)
  run.sink.notice('sys', {
    en: `\n[time cap] run reached its wall-clock cap (${hours}h — VAROVA_MAX_RUN_MS) — wrapping up now\n`,
    ar: `بلغ التشغيل حده الزمني (${hours} ساعة)، ويختم الوكيل عمله.`,
  })
  say(loop, { role: 'user', text: timeCapNote(hours) })
  return false
}

const STAGNANT_TURNS_THRESHOLD = 6
const MAX_STAGNATION_NOTES = 2
/** So many turns after the last note, only the user can help. */
const HOPELESS_TURNS = 8

/** Sends a model another way that goes on without changing a file or running a command. */
export function watchProgress({ evidence, sink }: Run, loop: Loop): void {
  const { progress, notes } = loop
  const shown = evidence.touchedFiles.size * 1000 + evidence.commandsRun.length
  progress.idleTurns = shown === progress.shown ? progress.idleTurns + 1 : 0
  progress.shown = shown

  if (notes.stagnation < MAX_STAGNATION_NOTES) {
    if (progress.idleTurns < STAGNANT_TURNS_THRESHOLD) return
    notes.stagnation++
    progress.idleTurns = 0
    say(loop, { role: 'user', text: STAGNANT_NUDGE })
    sink.notice('guard', {
      en: '\n[stagnation guard] no new evidence for several turns — strategy change injected\n',
      ar: 'لم يظهر جديد منذ عدة خطوات: طُلب من الوكيل أن يغيّر طريقته.',
    })
  } else if (progress.idleTurns === HOPELESS_TURNS)
    sink.notice('guard', {
      en: '\n[stagnation guard] the run is still not producing new evidence — consider steering it or aborting (Esc).\n',
      ar: 'ما زال العمل لا يأتي بجديد: وجّه الوكيل أو أوقفه (Esc).',
    })
}

const READS_KEPT = 6
const SAME_READS = 3
const MAX_STALL_NOTES = 3

/** Tells a model that reads the same things again and again. The calls still run, behind the note. */
export function watchReads({ sink }: Run, loop: Loop, calls: readonly ProviderToolCall[]): void {
  const { reads, notes } = loop
  if (calls.length === 0 || !calls.every(({ name }) => traitOf(name).sideBySide)) return
  const turn = calls
    .map(({ name, args }) => `${name}:${args}`)
    .sort()
    .join('|')
  reads.push(turn)
  if (reads.length > READS_KEPT) reads.shift()
  if (reads.filter((each) => each === turn).length < SAME_READS || notes.stall >= MAX_STALL_NOTES) return
  notes.stall++
  say(loop, { role: 'user', text: STALL_NUDGE })
  sink.notice('sys', {
    en: '\n[stall detected — trying a different approach]\n',
    ar: 'يكرر الوكيل القراءة نفسها، وسيجرّب طريقة أخرى.',
  })
}
