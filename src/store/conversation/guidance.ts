/*
 * Carries out what the user decides about the way the agent works: its task mode, the answer to a
 * plan, a goal, a review, a recap and the set of tools. The actions take the session and settings
 * from the store, ask the main half through the bridge, and report back as a row in the
 * conversation, a notice or both. `approvePlan`, `setGoal` and `runReview` compare the session id
 * again after their wait, because the user may have opened another conversation and the result
 * must not land there.
 */
import type { PlanChoice } from '../../../shared/bridge/agent.ts'
import type { TaskMode } from '../../../shared/run/vocabulary.ts'
import { changeOf, readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import type { Bilingual } from '../../i18n/dictionary.ts'
import { makeTranslator } from '../../i18n/translator.ts'
import { download, inFileName } from '../../lib/download.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridgeCall, bridgeProbe } from '../bridge.ts'
import { appendReply, withRows } from '../events/rows.ts'
import { inLanguage, tell } from '../tell.ts'

/** How the user steers the agent, beyond what they ask of it. */
export interface GuidanceActions {
  setTaskMode(mode: TaskMode): void
  /** Answers the plan on show. The agent goes to work on the answer, whether its run has ended or not. */
  approvePlan(choice: PlanChoice, feedback?: string): Promise<void>
  /** Gives the conversation a goal that the agent is reminded of. Without one, tells which it has. */
  setGoal(objective: string): Promise<void>
  clearGoal(): Promise<void>
  /** Lets a model look for faults in the changes of this conversation. */
  runReview(): Promise<void>
  clearReview(): void
  /** Saves a summary of the conversation among the downloads. */
  exportRecap(): Promise<void>
  /** Chooses how many tools the agent has. Without a name, tells which choice holds. */
  switchToolProfile(name: string): void
}

export const guidanceSlice: Slice<GuidanceActions> = (set, get) => ({
  // The page changes at once and does not wait for the engine. A refusal brings a notice, and the
  // mode stays as chosen.
  setTaskMode(taskMode) {
    const { session } = get()
    set({ taskMode })
    if (!session) return
    const content = inLanguage(get, SWITCHED[taskMode])
    set(withRows(session, appendReply(session.messages, { kind: 'notice', noticeKind: 'mode', content })))
    // `bridgeProbe` turns a failure into `called: false` and does not reject, so this promise
    // needs no catch.
    void bridgeProbe('agentTaskMode', session.id, taskMode).then(({ called }) => {
      if (!called) tell(get, 'Task mode change failed', 'تعذّر تغيير وضع المهمة')
    })
  },

  async approvePlan(choice, feedback = '') {
    const { session } = get()
    // Put away before the wait, so that the plan is off the screen while its answer is on the way.
    set({ planProposal: null })
    if (!session) return
    const { called } = await bridgeProbe('agentPlanApprove', session.id, choice, feedback)
    if (get().session?.id !== session.id) return
    if (choice !== 'revise') {
      // Planning is over, for the messages after this run as well.
      const isPlanning = get().settings.permissionMode === 'plan'
      // Has to come before a run is started below, which would otherwise begin in planning mode.
      if (get().taskMode === 'plan') set({ taskMode: 'build' })
      // If the engine took the approval, a permission mode other than 'plan' is left as the user
      // has it. If it did not, 'auto' switches to 'autoEdit' in any case.
      if (choice === 'auto' && (isPlanning || !called)) get().setMode('autoEdit')
      if (choice === 'manual' && isPlanning) get().setMode('default')
    }
    // Whether the engine now holds something for the agent to take up. An accepted approval
    // counts, and so does 'revise' with 'smaller'; 'revise' with only blanks does not.
    const waits = called && (choice !== 'revise' || feedback.trim() !== '')
    // While a run is going, the answer is only noted, and the end of the run settles whether
    // another is needed. After a run, waiting remarks need just a new run, since the engine has
    // them already. In the other cases the agent is told by a message.
    if (called && get().running) set({ planAnswered: waits })
    else if (waits && choice === 'revise') await get().runAgent('chat')
    else await get().sendMessage(inLanguage(get, ANSWERS[choice]) + (choice === 'revise' ? feedback : ''))
  },

  async setGoal(objective) {
    const { session, activeGoal } = get()
    if (!session) return tell(get, 'Open a session first', 'ابدأ جلسة أولاً')
    const goal = objective.trim()
    if (!goal) {
      // A goal that was just set has no percentage yet, so none is shown; 0 is a real value and
      // gives “ — 0%”.
      const progress = activeGoal?.pct === undefined ? '' : ` — ${activeGoal.pct}%`
      // Stays null without a goal, which lets the `??` below choose the other text.
      const active = activeGoal && `${inLanguage(get, ACTIVE_GOAL)}“${activeGoal.goal}”${progress}`
      return get().appendAside(active ?? inLanguage(get, NO_GOAL))
    }
    await bridgeCall('goalSet', session.id, goal)
    if (get().session?.id !== session.id) return
    // Replaces the whole object, so the percentage of an earlier goal does not carry over.
    set({ activeGoal: { goal } })
    get().appendAside(`${inLanguage(get, GOAL_SET)}“${goal}”`)
    get().notify(inLanguage(get, GOAL_SET) + goal)
  },

  async clearGoal() {
    const { session } = get()
    // Cleared on the page first, whether or not there is a session or the call succeeds.
    set({ activeGoal: null })
    if (session) await bridgeCall('goalClear', session.id)
  },

  async runReview() {
    const { session } = get()
    if (!session) return tell(get, 'No active session', 'لا توجد جلسة نشطة')
    // The main half reads the conversation from the disk.
    await get().saveSessionNow()
    const answer = await bridgeCall('agentReviewRun', session.id)
    if (get().session?.id !== session.id) return
    // A call that failed gives null and is treated like a refusal. Returning here keeps the last
    // review on screen.
    if (!answer?.ok) return tell(get, 'Review failed', 'فشلت المراجعة')
    const { findings = [], summary = '' } = answer
    set({ lastReview: { findings, summary } })
    if (findings.length === 0) tell(get, 'Review complete — clean', 'اكتملت المراجعة — لا ملاحظات')
    else
      tell(get, `Review complete: ${findings.length} findings`, `اكتملت المراجعة: ${findings.length} ملاحظة`)
  },

  clearReview: () => set({ lastReview: null }),

  async exportRecap() {
    const { session } = get()
    if (!session) return
    await get().saveSessionNow()
    try {
      // `ask` and not `bridgeCall`: a failed call has to reach the catch, so that it gets another
      // message than an answer without a recap.
      const answer = await ask('agentRecap', session.id)
      if (!answer.ok || !answer.markdown)
        return tell(get, 'No recap yet — run the agent first', 'لا يوجد ملخص بعد — شغّل الوكيل أولاً')
      download(recapName(session.title), answer.markdown, 'text/markdown')
      tell(get, 'Recap downloaded (Markdown)', 'تم تنزيل الملخص (Markdown)')
    } catch {
      tell(get, 'Recap failed', 'تعذّر توليد الملخص')
    }
  },

  // The checks run from no name to unknown to unchanged, and only a real change reaches the
  // settings. ' FULL ' becomes 'full' before it is compared.
  switchToolProfile(typed) {
    const { settings, notify, appendAside, updateSettings } = get()
    const t = makeTranslator(settings.language)
    const current = readField(fields.toolProfile, settings)
    const name = typed.trim().toLowerCase()
    // `p` fills the profile name into the text: 'bad' with 'huge' gives the notice that "huge" is
    // unknown.
    const say = (key: string, p: string) => t(`slash.profile.${key}`, null, { p })
    if (!name) return appendAside(say('current', current), 'system-status')
    if (!TOOL_PROFILES.includes(name)) return notify(say('bad', name))
    if (name === current) return appendAside(say('same', name), 'system-status')
    updateSettings(changeOf(fields.toolProfile, settings, name))
    appendAside(say('switched', name), 'system-status')
    notify(say('switched', name))
  },
})

/**
 * In lower case, as the typed name is when it is looked up here.
 */
const TOOL_PROFILES = ['essential', 'balanced', 'full']

/**
 * Ends in a space because the goal is put directly behind it, as in `GOAL_SET`.
 */
const ACTIVE_GOAL = { en: 'Active goal: ', ar: 'الهدف الحالي: ' }
const GOAL_SET = { en: 'Goal set: ', ar: 'تم تعيين الهدف: ' }
const NO_GOAL = {
  en: 'No active goal. Type /goal <objective> to set a goal the agent will track.',
  ar: 'لا يوجد هدف نشط. اكتب \u200e/goal <الهدف> لتحديد هدف يتتبعه الوكيل.',
}

/** What the agent is told when it can't take the answer itself, or has nothing to do any more. */
const ANSWERS: Record<PlanChoice, Bilingual> = {
  auto: {
    en: 'Plan approved. Implement it step by step, verifying with tests/builds as you go.',
    ar: 'تمت الموافقة على الخطة. نفّذها خطوة بخطوة مع التحقق أولاً بأول.',
  },
  manual: {
    en: 'Plan approved — ask before each step.',
    ar: 'تمت الموافقة على الخطة — اسأل قبل كل خطوة.',
  },
  revise: { en: 'Revise the plan: ', ar: 'راجع الخطة: ' },
}

/**
 * `setTaskMode` puts these into the conversation as notice rows. The `Record` type demands a text
 * for each task mode, so a new mode does not compile without one.
 */
const SWITCHED: Record<TaskMode, Bilingual> = {
  build: {
    en: 'Switched to BUILD mode — execution posture restored.',
    ar: 'تم التبديل إلى وضع البناء — عادت الكتابة والأوامر وحلقة الأدوات الكاملة إلى العمل.',
  },
  plan: {
    en: 'Switched to PLAN mode — read-only: produce the step-by-step plan (plan.md + propose_plan); edits/commands are denied (persists for this session).',
    ar: 'تم التبديل إلى وضع الخطة — قراءة فقط: أبحث وأنهي بكارت خطة، والكتابة والأوامر ممنوعة حتى تنتقل إلى البناء.',
  },
  debug: {
    en: 'Switched to DEBUG mode — hypothesis → test discipline with an engine-run verification loop.',
    ar: 'تم التبديل إلى وضع الفحص — فرضية ثم اختبار ثم إصلاح، والمحرك يتحقق من الإصلاح بنفسه ويُظهر تقرير فحص.',
  },
  review: {
    en: 'Switched to REVIEW mode — read-only review posture ending with a structured findings card.',
    ar: 'تم التبديل إلى وضع المراجعة — قراءة فقط، وتنتهي المهمة بكارت نتائج منظم يُحفظ في مجلد المراجعات.',
  },
}

/** Letters, digits and Arabic stay as they are. */
const recapName = (title: string): string => `${inFileName(title || 'recap')}-recap.md`
