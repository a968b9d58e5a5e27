import { commandParts } from '../../services/approvals/commandParts.ts'
import { isOpenEnded } from '../../services/approvals/openEnded.ts'

/** Called by these names alone: `./ls` may be anything. */
const READERS = new Set(
  `basename cat cd cmp column comm cut df diff dirname du echo egrep fd fgrep find grep head jq ls md5sum nl od printf
  pwd readlink realpath rg sha1sum sha256sum sort stat tail test tr true type uname wc which whoami`.split(
    /\s+/,
  ),
)
const GIT_READERS = new Set(
  `blame cat-file describe diff grep log ls-files ls-tree merge-base rev-list rev-parse shortlog show status`.split(
    /\s+/,
  ),
)

/** Whether a command is known to change nothing. Of any other that is only not known. */
export function onlyReads(command: string): boolean {
  const { parts, complete } = commandParts(command)
  return (
    complete &&
    parts.length > 0 &&
    parts.every(({ words, isBare }) => {
      const [head = '', sub = ''] = words
      const isKnown = head === 'git' ? GIT_READERS.has(sub) : READERS.has(head)
      return isKnown && isBare && !isOpenEnded(words, undefined)
    })
  )
}
