import { ANYTHING, fitsWhole, starsIn, wildcardsIn } from './wildcards.ts'

const MAX_GLOBS = 100

/** Tests whole paths against a glob that may hold groups such as `{ts,tsx}`, without regard to case. */
export function globMatcher(glob: string): (path: string) => boolean {
  const patterns = expandBraces(glob.toLowerCase()).map((each) => ({
    end: endOf(each),
    all: wildcardsIn(each, ANYTHING),
  }))
  return (path) => {
    const text = path.toLowerCase()
    return patterns.some(({ end, all }) => text.endsWith(end) && fitsWhole(all, text))
  }
}

/** As `globMatcher`, but a file's name alone may match too. An empty glob lets every file pass. */
export function fileFilter(glob: string): (path: string) => boolean {
  if (glob === '') return () => true
  const matches = globMatcher(glob)
  return (path) => matches(path) || matches(nameOf(path))
}

/** Compares a file's name alone, as a whole; only the star is special. An empty text lets every file pass. */
export function nameFilter(text: string): (path: string) => boolean {
  const pattern = starsIn(text.toLowerCase())
  return (path) => text === '' || fitsWhole(pattern, nameOf(path).toLowerCase())
}

const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1)

/** One glob for every way to choose from the groups. A group without a text in it stands for itself. */
function expandBraces(glob: string): string[] {
  let globs = [glob]
  while (globs.some((each) => GROUP.test(each))) {
    globs = globs.flatMap((each) => {
      const [group, choices] = GROUP.exec(each) ?? []
      if (group === undefined || choices === undefined) return [each]
      return choices.split(',').map((choice) => each.replace(group, () => choice.trim()))
    })
    if (globs.length > MAX_GLOBS) throw new Error(`the pattern stands for more than ${MAX_GLOBS} patterns`)
  }
  return globs
}

const GROUP = /\{([^{}]+)\}/

/** What stands behind the last wildcard. Most files are told apart by it, and far faster. */
const endOf = (glob: string): string => glob.split(/\*\*\/|[*?]/).at(-1) ?? ''
