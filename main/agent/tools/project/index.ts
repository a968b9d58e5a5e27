import type { ToolExecutor } from '../../toolkit/context.ts'
import { codeSearch } from './codeSearch.ts'
import { diffStat } from './diffStat.ts'
import { envManager } from './envManager.ts'
import { exportProject } from './exportProject.ts'
import { gitLocal } from './gitLocal.ts'
import { iconFontSearch } from './iconFontSearch.ts'
import { lintCheck } from './lintCheck.ts'
import { createPullRequest, gitPlatform, prStatus } from './pullRequests.ts'
import { schemaDocs } from './schemaDocs.ts'
import { testRun } from './testRun.ts'
import { worktreeCreate, worktreeRemove } from './worktrees.ts'

/** What people do with a project: test, lint, search, branch, publish. */
export const projectTools: Record<string, ToolExecutor> = {
  test_run: testRun,
  lint_check: lintCheck,
  code_search: codeSearch,
  git_local: gitLocal,
  diff_stat: diffStat,
  worktree_create: worktreeCreate,
  worktree_remove: worktreeRemove,
  schema_docs: schemaDocs,
  icon_font_search: iconFontSearch,
  env_manager: envManager,
  export_project: exportProject,
  create_pull_request: createPullRequest,
  pr_status: prStatus,
  git_platform: gitPlatform,
}
