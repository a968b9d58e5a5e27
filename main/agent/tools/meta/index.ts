import type { ToolExecutor } from '../../toolkit/context.ts'
import { askUserTool } from './askUser.ts'
import { checkpointList, checkpointRestore, checkpointSave } from './checkpoints.ts'
import { createSkill } from './createSkill.ts'
import { dnaNote } from './dnaNote.ts'
import { memoryVerify } from './memoryVerify.ts'
import { pinContext } from './pinContext.ts'
import { proposePlan } from './proposePlan.ts'
import { recallMemoryTool } from './recallMemory.ts'
import { recallResult } from './recallResult.ts'
import { remember } from './remember.ts'
import { reviewDiffTool } from './reviewDiff.ts'
import { taskTool } from './task.ts'
import { todoWrite } from './todoWrite.ts'
import { useSkill } from './useSkill.ts'

/** What the agent does with its own work, and not with the folder. */
export const metaTools: Record<string, ToolExecutor> = {
  ask_user: askUserTool,
  checkpoint_list: checkpointList,
  checkpoint_restore: checkpointRestore,
  checkpoint_save: checkpointSave,
  create_skill: createSkill,
  dna_note: dnaNote,
  memory_verify: memoryVerify,
  pin_context: pinContext,
  propose_plan: proposePlan,
  recall_memory: recallMemoryTool,
  recall_result: recallResult,
  remember,
  review_diff: reviewDiffTool,
  task: taskTool,
  todo_write: todoWrite,
  use_skill: useSkill,
}
