import { type Actions, useActions } from '../../hooks/useActions.ts'
import { useT } from '../../hooks/useT.ts'
import { errorTextOf } from '../../lib/errors.ts'

/** Actions whose failures speak git's English: a word of the page's language goes before it. */
export function useGitActions(): Actions {
  const t = useT()
  const { busy, run } = useActions()
  return {
    busy,
    run: (key, action, done) =>
      run(
        key,
        () => action().catch((error) => Promise.reject(`${t('misc.error')}: ${errorTextOf(error)}`)),
        done,
      ),
  }
}
