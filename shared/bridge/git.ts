import type {
  CloneOptions,
  CloneResult,
  GitBranch,
  GitBranchOptions,
  GitDiffPatch,
  GitIdentity,
  GitLogEntry,
  GitStatus,
  WorktreeInfo,
  WorktreeMergeResult,
} from '../workspace/git.ts'
import { type Reply, request } from './member.ts'

export const GIT = {
  gitStatus: request<(root: string) => GitStatus | null>('plm:git:status'),
  gitDiff: request<(root: string, path?: string) => GitDiffPatch[]>('plm:git:diff'),
  gitStage: request<(root: string, paths: string[]) => true>('plm:git:stage'),
  gitCommit: request<(root: string, message: string) => string>('plm:git:commit'),
  gitInit: request<(root: string) => true>('plm:git:init'),
  gitLog: request<(root: string, count?: number) => GitLogEntry[]>('plm:git:log'),
  gitCheckout: request<(root: string, branch: string) => true>('plm:git:checkout'),
  gitBranchList: request<(root: string) => GitBranch[]>('plm:git:branch:list'),
  gitBranchCreate:
    request<(root: string, name: string, options?: GitBranchOptions) => GitBranch>('plm:git:branch:create'),
  gitIdentity: request<(root: string) => GitIdentity>('plm:git:identity'),
  worktreeList: request<(root: string) => WorktreeInfo[]>('plm:git:worktreeList'),
  worktreeResolve: request<(root: string, name: string) => WorktreeInfo | null>('plm:git:worktreeResolve'),
  worktreeCreate: request<(root: string, name: string) => WorktreeInfo>('plm:git:worktreeCreate'),
  worktreeRemove: request<(root: string, name: string, force?: boolean) => true>('plm:git:worktreeRemove'),
  worktreeMerge: request<(root: string, name: string) => WorktreeMergeResult>('plm:git:worktreeMerge'),
  gitCommitMessage: request<(root: string) => Reply<{ message: string }>>('plm:git:commitMessage'),
  gitReview: request<(root: string, base?: string) => Reply<{ review: string }>>('plm:git:review'),
  gitClone: request<(options: CloneOptions) => CloneResult>('plm:git:clone'),
}
