import type { ProviderId } from '../../../../shared/models/providers.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { mcpPromptLines } from '../../mcp/toolDefs.ts'
import { buildSystemPrompt } from '../../prompts/systemPrompt.ts'
import { profileFor } from '../../providers/models/families.ts'
import type { LearnedTexts } from './learnedTexts.ts'
import type { Run } from './run.ts'

/** Their models may not know native tool calls. */
const TEXT_PROTOCOL: ReadonlySet<ProviderId> = new Set(['custom', 'openrouter', 'ollama'])

/** Built once a run and the same in all its passes, so that the provider can cache it. */
export function systemPrompt(run: Run, learned: Partial<LearnedTexts> = {}): string {
  const { params, settings, tuning, workspace, mode, taskMode } = run
  const prompt = buildSystemPrompt({
    workspace,
    mode,
    taskMode,
    language: readField(fields.language, settings),
    effort: tuning.effort,
    textToolProtocol: TEXT_PROTOCOL.has(params.model.provider),
    mcpTools: mcpPromptLines(run.mcpServers),
    envSummary: machineSummary(),
    ...learned,
  })
  const { promptAddendum } = profileFor(params.model)
  return promptAddendum ? `${prompt}\n\n${promptAddendum}` : prompt
}

/** Nothing is probed on the way to the first turn. */
export const machineSummary = (): string =>
  [
    `os: ${process.platform} ${process.arch}  node ${process.version}`,
    '(a full runtime probe is available on demand via env_probe — the complete capability list joins the conversation when you need it)',
  ].join('\n')
