import { escapePattern } from '../../../../services/files/ignore.ts'

const MAX_GLOBS = 1000

/** Tests paths against a glob that may hold groups such as `{ts,tsx}`. */
export function globMatcher(glob: string): (path: string) => boolean {
  const patterns = expandBraces(glob).map(globToRegExp)
  return (path) => patterns.some((pattern) => pattern.test(path))
}

/** As `globMatcher`, but a file's name alone may match too. An empty glob lets every file pass. */
export function fileFilter(glob: string): (path: string) => boolean {
  if (glob === '') return () => true
  const matches = globMatcher(glob)
  return (path) => matches(path) || matches(path.slice(path.lastIndexOf('/') + 1))
}

/** One glob for every way to choose from the groups. A group without a text in it stands for itself. */
export function expandBraces(glob: string): string[] {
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

/** Compares the whole path, without regard to case. Only a double star reaches across folders. */
export function globToRegExp(glob: string): RegExp {
  const source = glob.replace(/\*{2,}|[\s\S]/g, (part) => {
    if (part.startsWith('**')) return '.*'
    if (part === '*') return '[^/]*'
    return part === '?' ? '.' : escapePattern(part)
  })
  return new RegExp(`^${source}$`, 'is')
}
