import { taskBudgetCheck } from '../../gates/budget.ts'
import { budgetNote } from '../../prompts/engineTexts.ts'
import { askUser } from '../approval/ask.ts'
import { PROCEED } from '../approval/gate.ts'
import { isAborted, type Run } from '../run/run.ts'
import { type Loop, say } from './loopState.ts'

/** What becomes of a turn that is paid for: it counts, or the model sums up in its place, or it was that summary. */
export type BudgetVerdict = 'counts' | 'wrap up' | 'last'

const WARN_AT = 0.8

/** Asks the user whether to go on, each time that the task has cost what they allow. */
export async function checkTaskBudget(run: Run, loop: Loop): Promise<BudgetVerdict> {
  const { budget, sink } = run
  const spentUsd = spentOn(run, loop)
  const { exceeded, limitUsd, reason } = taskBudgetCheck(
    spentUsd,
    budget.raisedUsd || run.tuning.taskBudgetUsd,
  )
  const [spent, limit] = [`$${spentUsd.toFixed(3)}`, `$${limitUsd.toFixed(2)}`]
  const tell = (en: string, ar: string) => sink.notice('budget', { en: `\n${en}\n`, ar })

  if (!exceeded) {
    if (limitUsd > 0 && spentUsd >= WARN_AT * limitUsd && !budget.warned) {
      budget.warned = true
      tell(
        `[budget warning] ${spent} of the ${limit} task budget spent — you will be asked to confirm continuing at the limit.`,
        `أُنفق ${spent} من ميزانية المهمة (${limit})، وستُسأل عن المتابعة عند بلوغها.`,
      )
    }
    return 'counts'
  }
  if (budget.refused) {
    tell(
      '[budget] task budget exhausted (continuation denied) — stopping with an honest status',
      'نفدت ميزانية المهمة ورُفضت المتابعة: يتوقف الوكيل ويبيّن ما أُنجز.',
    )
    return 'last'
  }

  tell(`[budget] ${reason}`, `بلغت المهمة ميزانيتها: أُنفق ${spent} من ${limit}.`)
  const decision = await askUser(run, {
    kind: 'question',
    title: 'Task budget reached — continue working?',
    detail: `${reason}\n\nApprove to keep going with another ${limit} of headroom (you will be asked again at the next crossing), or deny to have the agent wrap up with a status summary.`,
    payload: {},
  })
  if (decision && PROCEED.has(decision.action)) {
    budget.raisedUsd = spentUsd + limitUsd
    const raised = `$${budget.raisedUsd.toFixed(2)}`
    tell(
      `[budget] continuation approved — ceiling raised to ${raised}`,
      `تستمر المهمة، وصارت ميزانيتها ${raised}.`,
    )
    return 'counts'
  }
  // A run that was stopped meanwhile ends by itself.
  if (isAborted(run)) return 'wrap up'
  budget.refused = true
  say(loop, { role: 'user', text: budgetNote(spentUsd, limitUsd) })
  tell('[budget] continuation denied — wrapping up', 'رُفضت المتابعة، ويختم الوكيل عمله.')
  return 'wrap up'
}

/** The passes of a run share one budget, with whatever their helpers have cost. A silent pass minds its own alone. */
const spentOn = ({ usage }: Run, { options, usage: pass }: Loop): number =>
  pass.costUsd + (options.silent ? 0 : (usage?.costUsd ?? 0))
