export interface GitStatus {
  isRepo: true
  /** "(detached)" without one. */
  branch: string
  /** In commits; absent where the branch follows no other. */
  upstream?: { ahead: number; behind: number } | undefined
  changed: GitChange[]
}

export interface GitChange {
  path: string
  /** One or two letters: "M", "A", "U" for a conflict, "??" for an untracked file ... */
  status: string
  staged: boolean
  /** What a renamed file was called before. */
  from?: string
}

/** Both sides changed the path. Takes the two letters that git gives it, or the one of a `GitChange`. */
export function isConflictStatus(status: string): boolean {
  const letters = status.trim()
  return letters.includes('U') || letters === 'AA' || letters === 'DD'
}

export interface GitDiffPatch {
  path: string
  patch: string
}

export interface GitLogEntry {
  hash: string
  author: string
  /** YYYY-MM-DD. */
  date: string
  message: string
}

export interface GitBranch {
  name: string
  hash: string
  current: boolean
}

export interface GitBranchOptions {
  startPoint?: string
  checkout?: boolean
}

export interface GitIdentity {
  /** Both are set. */
  configured: boolean
  name: string
  email: string
}

/** The short name of a worktree: its folder and its branch are called after it. */
export const WORKTREE_NAME_RE = /^[a-z0-9][a-z0-9_-]{0,39}$/

export interface WorktreeInfo {
  name: string
  path: string
  branch: string
  /** When this record was made, not the folder. */
  createdAt: number
  /** Absent when it could not be found out. */
  dirty?: boolean
}

export type WorktreeMergeResult = { ok: true; merged: string[] } | { ok: false; error: string }

/** A row of the list of checkpoints. */
export interface CheckpointEntry {
  id: string
  label: string
  at: number
  fileCount: number
}

/** "shadow" is a commit that no branch shows, "files" a copy. */
export type CheckpointKind = 'shadow' | 'files'

export interface CheckpointManifest extends CheckpointEntry {
  root: string
  /** What is copied; beside a commit, the files that git would give back in another form, as with other line ends. */
  files: string[]
  kind: CheckpointKind
  commit?: string
  ref?: string
  /** The tree of what was staged; absent when it could not be kept, as in a merge with conflicts. */
  staged?: string
  /** What a restore cannot bring back: repositories inside the workspace, output of tools, and what is too large. */
  uncovered?: string[]
  sessionId?: string
}

export interface CheckpointRestoreResult {
  id: string
  /** Files copied back; -1 for a shadow commit, which restores them all. */
  restored: number
  skipped: number
  kind: CheckpointKind
  commit?: string
  /** What stays as it is now, because the checkpoint does not hold it. */
  uncovered?: string[]
  sessionId?: string
}

export interface CloneOptions {
  url: string
  /** The parent folder, absolute. */
  destDir: string
  name?: string
  branch?: string
}

export interface CloneProgress {
  step: 'git' | 'done' | 'error'
  message: string
  done: number
  total: number
  error?: string
  projectPath?: string
}

export type CloneResult =
  { ok: true; projectPath: string } | { ok: false; error: string; detail: string; projectPath?: string }
