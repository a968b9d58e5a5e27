/*
 * Finds icons and fonts by keyword among the packages that a folder can use, and answers with the
 * lines that bring them in. The query is split into words, the names of each package are ranked
 * against each word, and the package's own lineFor writes the line for every winner. Ranking
 * compares whole words within a name, helped by a table of synonyms, so "home" also reaches icons
 * called "house".
 */
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail } from '../../toolkit/failures.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { installedPackages } from './iconPackages.ts'

const MAX_WORDS = 8
const MAX_NAMES = 6

/** Icons and fonts of the packages that the project has, with the lines that bring them in. */
export async function iconFontSearch(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // "Home, home Inter" gives home and inter: repeats go before the limit is applied. A query
  // without letters or digits matches null, which makes an empty Set and ends in the failure
  // below.
  const words = [
    ...new Set(
      asString(args.query)
        .toLowerCase()
        .match(/[a-z0-9]+/g),
    ),
  ].slice(0, MAX_WORDS)
  if (words.length === 0) return fail('Missing required parameter: query')
  // An empty target means the workspace itself.
  const folder = (await writeTarget(args.path, ctx)) || ctx.workspace
  const packages = await installedPackages(folder, ctx.workspace)
  if (packages.length === 0)
    return coreFail(
      'icon_font_search',
      'no icon or font package is installed here (looked for lucide-react, react-icons, @fortawesome/*, @fontsource/* and bootstrap-icons)',
      'install one, such as "npm install lucide-react" for icons or "npm install @fontsource/inter" for a font, then retry',
    )

  const sections = packages.flatMap(({ name, names, lineFor }) => {
    const lines = words.flatMap((word) => {
      const found = bestNames(names, word).slice(0, MAX_NAMES)
      // Further lines are indented to stand under the first: for "home" the padding is a newline
      // and 8 spaces, as wide as "  home: ". Words without a match add no line.
      return found.length > 0 ? [`  ${word}: ${found.map(lineFor).join('\n'.padEnd(word.length + 5))}`] : []
    })
    return lines.length > 0 ? [`${name}:`, ...lines] : []
  })
  const searched = packages.map(({ name }) => name).join(', ')
  return ok(
    sections.length > 0
      ? ['Installed in this project:', ...sections].join('\n')
      : `Nothing fits these words in the installed packages (${searched}). Try other words for the same thing.`,
  )
}

/** What icons call the things that people ask for. */
const OTHER_WORDS: Record<string, string> = {
  add: 'plus',
  alert: 'warning triangle bell exclamation',
  back: 'left',
  calendar: 'date',
  chat: 'message comment',
  close: 'x xmark times',
  copy: 'clipboard files',
  delete: 'trash bin',
  done: 'check',
  edit: 'pencil pen',
  email: 'mail envelope',
  error: 'exclamation alert x',
  favorite: 'star heart',
  file: 'document',
  hide: 'eye',
  home: 'house',
  image: 'picture photo',
  link: 'chain',
  location: 'pin map',
  login: 'log sign enter',
  logout: 'log sign exit',
  menu: 'bars list hamburger',
  money: 'dollar cash',
  next: 'right forward',
  notification: 'bell',
  phone: 'telephone call',
  refresh: 'rotate arrow sync',
  remove: 'trash minus',
  save: 'floppy disk download',
  search: 'magnifying find',
  security: 'shield lock',
  settings: 'gear cog sliders',
  shop: 'cart bag store',
  show: 'eye',
  time: 'clock',
  user: 'person account profile',
  warning: 'triangle exclamation alert',
}

/** The names that fit a word: the word itself first, then the plainest. */
function bestNames(names: readonly string[], word: string): string[] {
  const others = OTHER_WORDS[word]?.split(' ') ?? []
  // 3 when the whole name is the word or a synonym, 2 when the word is one part of it, 1 when only
  // a synonym is, 0 for no fit. For "home", House is worth 3, FaHome 2 and HousePlus 1.
  const worth = (name: string): number => {
    const parts = partsOf(name)
    const isExact = parts.join('') === word || others.includes(parts.join(''))
    if (parts.includes(word) || isExact) return isExact ? 3 : 2
    return others.some((other) => parts.includes(other)) ? 1 : 0
  }
  // Among names of equal worth the shorter comes first, and the caller keeps only the first few,
  // so this order decides which are seen.
  return names
    .map((name) => ({ name, worth: worth(name) }))
    .filter(({ worth }) => worth > 0)
    .sort((a, b) => b.worth - a.worth || a.name.length - b.name.length)
    .map(({ name }) => name)
}

/** `FaUserPlus`, `user-plus` and `faUserPlus` have the same words. */
const partsOf = (name: string): string[] =>
  name
    .replace(/([a-z0-9])([A-Z])/g, '$1-$2')
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(Boolean)
