import type { ToolExecutor } from '../toolkit/context.ts'
import { debugTools } from './debug/tools.ts'
import { findRefs, impactOfName, mapRepo, outlineFile, semanticSearch } from './heuristics.ts'
import { lspTools } from './lsp/tools.ts'

/** What the agent asks about code. */
export const codeTools: Record<string, ToolExecutor> = {
  find_refs: findRefs,
  symbol_outline: outlineFile,
  impact_of: impactOfName,
  repo_map: mapRepo,
  semantic_search: semanticSearch,
  ...lspTools,
  ...debugTools,
}
