/*
 * Chooses the words of a task report, in English and Arabic, from how the run ended and what it
 * left behind. `summaryOf` writes the summary and `nextStepsOf` the advice. Both take the request,
 * which says how the run ended, and a situation with the tallies and the language. Sentences are
 * kept as pairs of both languages, and `localize` picks one of them at the end. The two notes at
 * the bottom are for callers that put them into a request before the summary is made.
 */
import type { TaskReport } from '../../../../shared/run/events.ts'
import type { FailureCode } from '../../../../shared/run/failures.ts'
import { localize, type TaskMode } from '../../../../shared/run/vocabulary.ts'
import type { LoopResult } from '../loop/types.ts'

/** What a report says beside the run's own tallies. */
export interface ReportRequest {
  outcome: TaskReport['outcome']
  code?: FailureCode
  /** Goes before the summary. */
  note?: string
  /**
   * Blank or left out, it makes the summary fall back to a sentence about the files.
   */
  finalText?: string
  /**
   * Steers the next steps: `context_full` replaces them all with one, and `time_cap` adds one.
   */
  stopReason?: LoopResult['stopReason']
  maxedOut?: boolean
  /** An output or time budget ran out. */
  partial?: boolean
}

interface Situation {
  language: string
  taskMode: TaskMode
  /** Empty when no command is known. */
  howToRun: string
  /**
   * These count the rows of the report, which `buildTaskReport` cuts to 50 files and 20 commands,
   * so a long run may have done more.
   */
  files: number
  commands: number
  /** Calls that failed on the way to an end that is none. */
  failures: number
}

/** The note, then the answer itself or a sentence in its place, then what did not work on the way. */
export function summaryOf({ note, outcome, finalText = '' }: ReportRequest, situation: Situation): string {
  const { language, files, commands, failures } = situation
  // Without changed files the sentence is `UNCHANGED`, even when commands ran.
  const silent = files > 0 ? stoppedMidTask(files, commands) : UNCHANGED
  // Trimmed before the cut, so an answer of nothing but spaces counts as none and leading blanks
  // don't use up the 800 characters.
  const told = finalText.trim().slice(0, 800) || localize(silent, language)
  // Told only for a completed run. With no note, the answer "Done." and 2 failures, the summary is
  // "Done. (2 tool call(s) failed on the way.)".
  const failed = outcome === 'completed' && failures > 0 && localize(failedOnTheWay(failures), language)
  return [note, told, failed].filter(Boolean).join(' ')
}

const UNCHANGED = {
  en: 'Nothing was changed on disk in this run.',
  ar: 'لم يتغير شيء على القرص في هذا التشغيل.',
}

/**
 * The part about commands drops out at zero: 3 files and no command give "Work stopped mid-task —
 * 3 file(s) changed."
 */
const stoppedMidTask = (files: number, commands: number) => ({
  en: `Work stopped mid-task — ${files} file(s) changed${commands > 0 ? `, ${commands} command(s) executed` : ''}.`,
  ar: `توقف العمل قبل اكتماله — الملفات المعدّلة: ${files}${commands > 0 ? `، الأوامر المنفّذة: ${commands}` : ''}.`,
})

const failedOnTheWay = (count: number) => ({
  en: `(${count} tool call(s) failed on the way.)`,
  ar: `(استدعاءات أدوات فشلت في الطريق: ${count}.)`,
})

/** What the user can do now. There is always something. */
export function nextStepsOf(request: ReportRequest, situation: Situation): string[] {
  return stepsOf(request, situation).map((step) => localize(step, situation.language))
}

function stepsOf(
  { outcome, maxedOut, stopReason }: ReportRequest,
  { taskMode, howToRun, files }: Situation,
): Text[] {
  // The order decides. These early returns leave out the step of the mode, and a full context
  // comes before an error because a follow-up needs the shorter conversation first.
  if (outcome === 'aborted') return [STEPS.kept, STEPS.resume]
  if (stopReason === 'context_full') return [STEPS.compact]
  if (outcome === 'error')
    return [STEPS.preserved, STEPS.checkError, ...(howToRun ? [verifyLater(howToRun)] : [])]
  // A condition that fails leaves `false` or `undefined` in the list, and the filter keeps just
  // the sentence objects.
  const steps = [
    maxedOut && STEPS.stepCap,
    howToRun !== '' && verifyNow(howToRun),
    files > 0 && STEPS.reviewFiles,
    stopReason === 'time_cap' && STEPS.timeCap,
  ].filter((step) => typeof step === 'object')
  // Checked before the step of the mode is added, so a plan run with nothing else to advise gets
  // the follow-up sentence and then the one about BUILD.
  if (steps.length === 0) steps.push(STEPS.followUp)
  const ofMode = MODE_STEPS[taskMode]
  return ofMode ? [...steps, ofMode] : steps
}

/**
 * Both languages are required, so a sentence that lacks one does not compile.
 */
interface Text {
  en: string
  ar: string
}

/**
 * `satisfies` checks each entry for both languages yet keeps the exact keys, so a misspelt `STEPS`
 * name is a type error.
 */
const STEPS = {
  kept: {
    en: 'The run was stopped — everything already built is kept on disk.',
    ar: 'أُوقف التشغيل — كل ما أُنجز محفوظ على القرص.',
  },
  resume: {
    en: 'Send a follow-up message to resume exactly where it left off.',
    ar: 'أرسل رسالة متابعة لاستئناف العمل من حيث توقف.',
  },
  compact: {
    en: 'Use "Compact" to shorten the conversation, then send a follow-up to continue the task.',
    ar: 'استخدم «ضغط» لتقصير المحادثة، ثم أرسل رسالة متابعة لإكمال المهمة.',
  },
  preserved: {
    en: 'Partial output is preserved; nothing was lost.',
    ar: 'ما أُنجز محفوظ، ولم يُفقد شيء.',
  },
  checkError: {
    en: 'Check the error above (network / provider / API key), then send a follow-up to continue the task.',
    ar: 'راجع الخطأ أعلاه (الشبكة / المزوّد / مفتاح API)، ثم أرسل رسالة متابعة لإكمال المهمة.',
  },
  stepCap: {
    en: 'An explicitly configured step-budget cap was reached; all work completed so far is preserved on disk.',
    ar: 'بلغ التشغيل حد الخطوات المضبوط في الإعدادات؛ كل ما أُنجز محفوظ على القرص.',
  },
  reviewFiles: {
    en: 'Review the changed files listed above; ask for any adjustment.',
    ar: 'راجع الملفات المعدّلة أعلاه، واطلب أي تعديل.',
  },
  timeCap: {
    en: 'An explicitly configured wall-clock cap was reached; all work completed so far is preserved on disk.',
    ar: 'بلغ التشغيل حد الوقت المضبوط في الإعدادات؛ كل ما أُنجز محفوظ على القرص.',
  },
  followUp: {
    en: 'Send a follow-up message for changes or a deeper pass.',
    ar: 'أرسل رسالة متابعة لطلب تغييرات أو مراجعة أعمق.',
  },
} satisfies Record<string, Text>

/**
 * For a run that ended in an error, where checking makes sense after it goes on.
 */
const verifyLater = (command: string): Text => ({
  en: `Once resumed, verify with \`${command}\`.`,
  ar: `بعد الاستئناف، تحقق بالأمر \`${command}\`.`,
})

const verifyNow = (command: string): Text => ({
  en: `Verify the work yourself: run \`${command}\` in the workspace.`,
  ar: `تحقق من العمل بنفسك: شغّل \`${command}\` في مساحة العمل.`,
})

/**
 * A mode without an entry, such as `build`, adds no step.
 */
const MODE_STEPS: { readonly [M in TaskMode]?: Text } = {
  plan: {
    en: 'PLAN mode: switch to BUILD (mode strip or /build) to implement the plan.',
    ar: 'وضع الخطة: انتقل إلى وضع البناء (شريط الأوضاع أو ‎/build) لتنفيذ الخطة.',
  },
  debug: {
    en: 'DEBUG mode: re-run with the failing symptom for a hypothesis → test → fix loop.',
    ar: 'وضع الفحص: أعد التشغيل مع وصف العطل لدورة فرضية ← اختبار ← إصلاح.',
  },
  review: {
    en: 'REVIEW mode: address the findings above, then re-run for a follow-up pass.',
    ar: 'وضع المراجعة: عالج الملاحظات أعلاه، ثم أعد التشغيل لجولة متابعة.',
  },
}

/** Why an answer may be cut, where the user has set a limit. */
export const BUDGET_NOTE: Text = {
  en: 'An explicitly configured output/time budget was reached — the answer may be truncated; saved work is preserved.',
  ar: 'بلغ التشغيل حد الإخراج أو الوقت المضبوط في الإعدادات — قد تكون الإجابة مقطوعة، وما أُنجز محفوظ.',
}

/** For a run that came to its end with nothing but failed calls. */
export const failedNote = (count: number): Text => ({
  en: `${count} tool call(s) failed — see the commands below. Nothing was silently completed.`,
  ar: `فشلت استدعاءات أدوات: ${count} — راجع الأوامر أدناه. لم يُعتبر شيء مكتملاً دون علمك.`,
})
