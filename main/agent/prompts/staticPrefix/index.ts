import type { PermissionMode, TaskMode } from '../../../../shared/run/vocabulary.ts'
import type { PromptLanguage } from '../bilingual.ts'
import { taskModeProtocolSection } from '../taskModes.ts'
import { buildVibeFlowSections } from '../vibeFlow.ts'
import { DEEP_WORK, stackSelection } from './building.ts'
import { outputStyle, permissionMode, SPECIALISTS, TEXT_TOOL_PROTOCOL } from './closing.ts'
import { CONTRACT } from './contract.ts'
import { rules } from './rules.ts'
import { TOOL_GUIDE } from './toolGuide.ts'

/** All that the stable half of the prompt depends on. */
export interface PrefixOptions {
  language: PromptLanguage
  /** The permission mode. */
  mode: PermissionMode
  taskMode: TaskMode
  effort: 'standard' | 'deep'
  /** Teaches the model to write its tool calls into the text. */
  textToolProtocol: boolean
}

/**
 * The half of the system prompt that providers keep in their caches: equal options give the same bytes in every run,
 * on every day and in every workspace. Whatever is learned or read at run time belongs into the other half.
 */
export function buildStaticSystemPrefix(options: PrefixOptions): string {
  const { language, mode, taskMode, effort, textToolProtocol } = options
  return [
    ...CONTRACT,
    ...rules(language),
    stackSelection(),
    ...(effort === 'deep' ? [DEEP_WORK] : []),
    taskModeProtocolSection(taskMode),
    buildVibeFlowSections(language),
    ...TOOL_GUIDE,
    SPECIALISTS,
    permissionMode(mode, language),
    outputStyle(language),
    ...(textToolProtocol ? [TEXT_TOOL_PROTOCOL] : []),
  ].join('\n\n')
}
