import { isRecord } from '../../../shared/base/isRecord.ts'
import type { GIT } from '../../../shared/bridge/git.ts'
import { checkout, createBranch, listBranches } from '../../services/git/branches.ts'
import { diff, stage } from '../../services/git/changes.ts'
import { commit, log } from '../../services/git/commits.ts'
import { identityInfo } from '../../services/git/identity.ts'
import { init } from '../../services/git/init.ts'
import { status } from '../../services/git/status.ts'
import type { Forwards } from '../forwards.ts'
import { strArg, textOf } from '../hub.ts'

// Git takes an empty folder for the one that the program was started in.
const folder = (root: unknown): string => strArg(root, 'root')

export const git: Forwards<typeof GIT> = {
  gitStatus: (root) => status(folder(root)),
  gitDiff: (root, path) => diff(folder(root), textOf(path)),
  gitStage: (root, paths) => stage(folder(root), Array.isArray(paths) ? paths.filter(isText) : []),
  gitCommit: (root, message) => commit(folder(root), textOf(message)),
  gitInit: (root) => init(folder(root)),
  gitLog: (root, count) => log(folder(root), Number(count)),
  gitCheckout: (root, branch) => checkout(folder(root), textOf(branch)),
  gitBranchList: (root) => listBranches(folder(root)),
  gitBranchCreate(root, name, options) {
    const given = isRecord(options) ? options : {}
    const startPoint = textOf(given.startPoint)
    return createBranch(folder(root), textOf(name), { startPoint, checkout: Boolean(given.checkout) })
  },
  gitIdentity: (root) => identityInfo(folder(root)),
}

const isText = (value: unknown): value is string => typeof value === 'string'
