import type { Translate } from '../../../i18n/translator.ts'

const HASH_SHOWN = 7

/** What to say of a commit by its hash, which is empty when nothing was staged, and whether its message is done with. */
export const commitOutcome = (hash: string, t: Translate): { message: string; clear: boolean } =>
  hash
    ? { message: `${t('git.commitDone')} · ${hash.slice(0, HASH_SHOWN)}`, clear: true }
    : { message: t('git.nothingToCommit'), clear: false }
