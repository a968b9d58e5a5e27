import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { GOAL_MARKER } from '../../../../shared/run/goalMarker.ts'
import type { Bilingual } from '../../../../shared/run/vocabulary.ts'
import {
  CUT_OFF_MSG,
  EMPTY_FINAL_NUDGE,
  falseDoneNudge,
  GAVE_UP_NUDGE,
  honestFinishNudge,
  refusalRecoveryNudge,
  UNAPPLIED_CODE_NUDGE,
} from '../../prompts/engineTexts.ts'
import type { StopReason, StreamResult } from '../../providers/types.ts'
import {
  claimsWorkDone,
  firstMissingClaimedPath,
  hasUnappliedCode,
  isBareDoneClaim,
  lastUserAsk,
  looksLikeQuestion,
  REFUSAL_RE,
} from '../claims.ts'
import { currentMode, type Run } from '../run/run.ts'
import { machineSummary } from '../run/systemPrompt.ts'
import { maxOutputContinues, maxPauseContinues } from '../runLimits.ts'
import { type Loop, say } from './loopState.ts'

/** Why an answer is not the last: what the model is told, and what the user. */
interface Objection {
  note?: string
  notice: readonly [kind: 'sys' | 'gate', text: Bilingual]
}

type Check = (run: Run, loop: Loop, text: string) => Objection | false

/**
 * Whether the model must go on after a turn that calls no tool. It keeps what it has said, and is told what is wrong
 * with it.
 */
export function isUnfinished(
  run: Run,
  loop: Loop,
  { stopReason, kept }: StreamResult,
  text: string,
): boolean {
  // Nobody but its caller reads a silent pass, and that one judges the answer by itself.
  const checks = loop.options.silent && stopReason === 'end_turn' ? [] : CHECKS[stopReason]
  for (const check of checks ?? []) {
    const objection = check(run, loop, text)
    if (!objection) continue
    const { note, notice } = objection
    // A paused provider wants its whole turn back. Otherwise the words are all that counts.
    const own = stopReason === 'paused' && kept
    if (text || own) say(loop, { role: 'assistant', ...(text && { text }), ...(own && { kept: own }) })
    if (note) say(loop, { role: 'user', text: note })
    run.sink.notice(...notice)
    return true
  }
  return false
}

/** By how the turn has ended. The first that objects decides, and each has a limit. */
const CHECKS: { [R in StopReason]?: readonly Check[] } = {
  paused: [
    (_, { notes }) =>
      once(notes, 'pause', maxPauseContinues()) && {
        notice: [
          'sys',
          { en: '[provider paused the turn — continuing]', ar: 'توقف المزوّد لحظة، والعمل مستمر.' },
        ],
      },
  ],
  max_tokens: [
    (_, { notes }) =>
      once(notes, 'cut', maxOutputContinues()) && {
        note: CUT_OFF_MSG,
        notice: ['sys', { en: '[continued — output limit reached]', ar: 'بلغ الجواب حد الطول، ويُستكمل.' }],
      },
  ],
  end_turn: [refuses, leavesCodeUnapplied, saysDoneAgainstEvidence, claimsFileThatIsMissing, saysNothing],
}

/** Counts one more of the same, as long as there were fewer than the limit. */
function once<Name extends string>(counts: Record<Name, number>, name: Name, limit = 2): boolean {
  if (counts[name] >= limit) return false
  counts[name]++
  return true
}

function refuses(run: Run, loop: Loop, text: string): Objection | false {
  if (run.flags.wrote || !REFUSAL_RE.test(text) || !once(loop.notes, 'refusal')) return false
  const isUntried = run.counters.toolCalls === 0
  const tools = loop.options.tools.map(({ name }) => name)
  return {
    note: isUntried ? refusalRecoveryNudge(askOf(run, loop), tools, machineSummary()) : GAVE_UP_NUDGE,
    notice: [
      'sys',
      { en: '[capability reminder — continuing]', ar: 'ذُكّر النموذج بما يستطيع فعله، والعمل مستمر.' },
    ],
  }
}

function leavesCodeUnapplied(run: Run, loop: Loop, text: string): Objection | false {
  const isMeantToWrite =
    run.counters.toolCalls === 0 && run.taskMode === 'build' && currentMode(run) !== 'plan'
  if (!isMeantToWrite || !hasUnappliedCode(text) || looksLikeQuestion(askOf(run, loop))) return false
  return (
    once(loop.notes, 'draft') && {
      note: UNAPPLIED_CODE_NUDGE,
      notice: [
        'gate',
        {
          en: '[agency gate — code drafted but not applied; continuing to apply it]',
          ar: 'كُتب الرمز ولم يُطبَّق، وسيطبّقه الوكيل الآن.',
        },
      ],
    }
  )
}

const askOf = ({ params }: Run, { messages }: Loop): string => lastUserAsk(params.messages, messages)

function saysDoneAgainstEvidence(run: Run, _: Loop, text: string): Objection | false {
  if (!isBareDoneClaim(text)) return false
  const { counters, evidence, workspace } = run
  const missing = [...evidence.touchedFiles].filter((path) => !existsSync(resolve(workspace, path)))
  const detail = [
    ...(counters.lastToolCallOk === false
      ? ['The LAST tool call failed (ok:false) — it did not succeed.']
      : []),
    ...(missing.length > 0
      ? [`Files you claimed to write are MISSING on disk: ${missing.slice(0, 5).join(', ')}.`]
      : []),
  ].join(' ')
  return (
    detail !== '' &&
    once(counters, 'integrityNotes') && {
      note: honestFinishNudge(detail),
      notice: [
        'gate',
        {
          en: '[completion integrity — bare DONE rejected; finish honestly]',
          ar: 'لا يكفي أن يقول النموذج «تم»: طُلب منه أن يبيّن ما أنجزه فعلاً.',
        },
      ],
    }
  )
}

function claimsFileThatIsMissing({ counters, workspace }: Run, _: Loop, text: string): Objection | false {
  if (counters.writes > 0 || !claimsWorkDone(text)) return false
  const path = firstMissingClaimedPath(text, workspace)
  return (
    path !== null &&
    once(counters, 'integrityNotes') && {
      note: falseDoneNudge(path),
      notice: [
        'gate',
        {
          en: '[false-done guard — claimed file does not exist; write it or report honestly]',
          ar: 'ذكر النموذج ملفاً غير موجود: طُلب منه أن يكتبه أو يصحّح قوله.',
        },
      ],
    }
  )
}

function saysNothing({ counters }: Run, _: Loop, text: string): Objection | false {
  return (
    isWordless(text) &&
    once(counters, 'missingAnswerNotes') && {
      note: EMPTY_FINAL_NUDGE,
      notice: [
        'gate',
        {
          en: '[final answer missing — the turn had no visible text; writing the summary now]',
          ar: 'لم يكتب النموذج جواباً، ويكتب الخلاصة الآن.',
        },
      ],
    }
  )
}

/** The marker of a finished goal is meant for the engine. */
export const isWordless = (text: string): boolean => text.replace(GOAL_MARKER, '').trim() === ''
