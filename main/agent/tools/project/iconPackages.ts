/*
 * Finds the icon and font packages in node_modules and gives each with its names and a way to
 * write its import line. The search climbs from a folder to the workspace, and at each level the
 * table of known packages picks the function that reads a package's names. These come from file
 * names or, for react-icons, from type declarations; no package is imported. A folder that can't
 * be read counts as empty, so absent packages simply yield nothing.
 */
import { readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isFolder } from '../../../services/files/isFolder.ts'
import { readText } from '../../../services/files/readText.ts'
import { isInside } from '../../../services/files/roots.ts'

export interface IconPackage {
  name: string
  /** Of its icons; of a font the one it has. */
  names: string[]
  /** What a file needs to use one of them. */
  lineFor(name: string): string
}

/**
 * A list, because react-icons gives one entry for each family, and a font gives none when its path
 * is no folder.
 */
type Look = (folder: string, name: string) => Promise<IconPackage[]>

/** How each package, or each in its scope, keeps the names of what it brings. */
const KNOWN: readonly { scope?: string; name?: RegExp; look: Look }[] = [
  { name: /^lucide-react$/, look: lucide },
  { name: /^react-icons$/, look: reactIcons },
  { name: /^bootstrap-icons$/, look: bootstrap },
  { scope: '@fortawesome', name: /-svg-icons$/, look: fontAwesome },
  { scope: '@fontsource', look: font },
  { scope: '@fontsource-variable', look: font },
]

/** The packages that a folder can use: its own, and those of the folders above it in the workspace. */
export async function installedPackages(folder: string, workspace: string): Promise<IconPackage[]> {
  // Keyed by name with the first one kept: a package nearer to the folder hides the same one
  // higher up, as in Node's own lookup.
  const found = new Map<string, IconPackage>()
  for (let place = folder; ; place = dirname(place)) {
    for (const each of await packagesIn(join(place, 'node_modules')))
      if (!found.has(each.name)) found.set(each.name, each)
    // Ends at the root, whose dirname is itself, or when the next folder up would leave the
    // workspace. From /w/app in workspace /w it looks in /w/app, then in /w.
    if (place === dirname(place) || !isInside(workspace, dirname(place))) return [...found.values()]
  }
}

async function packagesIn(modules: string): Promise<IconPackage[]> {
  // Promise.all keeps the order of KNOWN, whichever folder is read first, so the answer has a
  // steady order.
  const lists = await Promise.all(
    KNOWN.map(async ({ scope = '', name = /./, look }) => {
      const installed = (await namesIn(join(modules, scope))).filter((each) => name.test(each))
      const looks = installed.map((each) =>
        look(join(modules, scope, each), scope ? `${scope}/${each}` : each),
      )
      return (await Promise.all(looks)).flat()
    }),
  )
  // A package without names is dropped here, so it can't hide a usable one of the same name in a
  // folder above.
  return lists.flat().filter(({ names }) => names.length > 0)
}

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => [])

const withEnding = async (folder: string, ending: RegExp): Promise<string[]> =>
  (await namesIn(folder)).filter((name) => ending.test(name)).map((name) => name.replace(ending, ''))

async function lucide(folder: string, name: string): Promise<IconPackage[]> {
  const files = (await withEnding(join(folder, 'dist/esm/icons'), /\.m?js$/)).filter(
    (file) => file !== 'index',
  )
  // Turns file names into component names: house-plus becomes HousePlus, and trash-2 becomes
  // Trash2.
  const names = files.map((file) =>
    file.replace(/(?:^|-)([a-z0-9])/g, (_, first: string) => first.toUpperCase()),
  )
  return [{ name, names, lineFor: (icon) => `import { ${icon} } from '${name}'` }]
}

async function fontAwesome(folder: string, name: string): Promise<IconPackage[]> {
  // The lookbehind passes over files such as index.js, and keeps the name out of the match, so
  // only ".js" is taken off faHouse.js.
  const names = await withEnding(folder, /(?<=^fa[A-Z0-9].*)\.js$/)
  return [{ name, names, lineFor: (icon) => `import { ${icon} } from '${name}'` }]
}

/** Each folder is a family of icons, which its types name. */
async function reactIcons(folder: string, name: string): Promise<IconPackage[]> {
  const families = (await namesIn(folder)).filter(
    (family) => /^[a-z][a-z0-9]{1,4}$/.test(family) && family !== 'lib',
  )
  return Promise.all(
    families.map(async (family) => {
      // Missing types read as empty text, which gives no names, and packagesIn then leaves the
      // family out.
      const types = await readText(join(folder, family, 'index.d.ts')).then(
        ({ text }) => text,
        () => '',
      )
      const names = Array.from(types.matchAll(/\bconst (\w+): IconType/g), ([, icon = '']) => icon)
      const from = `${name}/${family}`
      return { name: from, names, lineFor: (icon: string) => `import { ${icon} } from '${from}'` }
    }),
  )
}

async function bootstrap(folder: string, name: string): Promise<IconPackage[]> {
  const names = await withEnding(join(folder, 'icons'), /\.svg$/)
  const lineFor = (icon: string) =>
    `import '${name}/font/bootstrap-icons.css' and <i class="bi bi-${icon}"></i>`
  return [{ name, names, lineFor }]
}

async function font(folder: string, name: string): Promise<IconPackage[]> {
  const [, family = name] = name.split('/')
  return (await isFolder(folder)) ? [{ name, names: [family], lineFor: () => `import '${name}'` }] : []
}
