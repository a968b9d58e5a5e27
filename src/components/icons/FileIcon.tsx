import {
  Database,
  File,
  FileArchive,
  FileBraces,
  FileCode,
  FileCog,
  FileImage,
  FileMusic,
  FilePlay,
  FileSpreadsheet,
  FileTerminal,
  FileText,
  FileType,
  type LucideIcon,
  Palette,
} from 'lucide-react'

interface Look {
  icon: LucideIcon
  /** A colour of the style sheet. */
  tone: `--${string}`
}

/** The first row that fits a name, in small letters, decides. */
type Looks = readonly (readonly [RegExp, LucideIcon, Look['tone']])[]

/** One of these stands behind the last dot. A name without a dot is all ending. */
const ending = (words: string): RegExp => new RegExp(`(^|\\.)(${words.replaceAll(' ', '|')})$`)

/** In the tree, where files of all kinds stand below each other. */
const IN_TREE: Looks = [
  [ending('ts tsx'), FileCode, '--acc'],
  [ending('js jsx mjs cjs'), FileTerminal, '--acc2'],
  [ending('json jsonc'), FileBraces, '--warn'],
  [ending('html htm xml'), FileCode, '--warn'],
  [ending('css scss less sass styl'), Palette, '--acc2'],
  [ending('md markdown mdx'), FileText, '--dim'],
  [ending('sql db sqlite sqlite3'), Database, '--acc2'],
  [ending('py rb php swift dart lua pl r'), FileTerminal, '--ok'],
  [ending('rs go java kt c cpp cc h hpp'), FileCode, '--ok'],
  [/^\.env|^(dockerfile|makefile|\.gitignore|\.editorconfig)$/, FileCog, '--dim'],
  [ending('yml yaml toml ini conf'), FileCog, '--dim'],
  [ending('png jpg jpeg gif svg webp ico bmp avif'), FileImage, '--ok'],
  [ending('sh bash zsh fish ps1 bat cmd'), FileCog, '--warn'],
  [ending('mp3 wav ogg flac'), FileMusic, '--ok'],
  [ending('mp4 webm mov mkv'), FilePlay, '--ok'],
  [ending('zip tar gz 7z rar'), FileArchive, '--warn'],
  [ending('csv xls xlsx'), FileSpreadsheet, '--ok'],
  [ending('pdf'), FileText, '--warn'],
  [ending('lock log env'), FileCog, '--faint'],
]

/** On tabs and in the lists of the editor, which opens texts. */
const IN_EDITOR: Looks = [
  [ending('ts tsx'), FileType, '--acc'],
  [ending('js jsx mjs cjs'), FileCode, '--acc2'],
  [ending('vue svelte py rb php rs go'), FileCode, '--ok'],
  [ending('json jsonc'), FileBraces, '--warn'],
  [ending('sql db sqlite sqlite3'), Database, '--acc2'],
  [ending('css scss less sass styl'), Palette, '--acc2'],
  [ending('png jpg jpeg gif svg webp ico'), FileImage, '--ok'],
  [/^\.env|^(dockerfile|makefile)$/, FileCog, '--dim'],
  [ending('yml yaml toml ini'), FileCog, '--dim'],
  [ending('md'), File, '--dim'],
  [ending('pdf'), File, '--warn'],
]

const lookIn =
  (looks: Looks, other: LucideIcon) =>
  (name: string): Look => {
    const small = name.toLowerCase()
    const found = looks.find(([names]) => names.test(small))
    return found ? { icon: found[1], tone: found[2] } : { icon: other, tone: '--faint' }
  }

export const fileIconFor = lookIn(IN_TREE, FileText)
export const editorFileIcon = lookIn(IN_EDITOR, File)

interface FileIconProps {
  name: string
  size?: number
  look?: (name: string) => Look
}

/** The kind of a file, drawn from its name. */
export function FileIcon({ name, size = 14, look = fileIconFor }: FileIconProps) {
  const { icon: Icon, tone } = look(name)
  return (
    <Icon size={size} strokeWidth={1.7} style={{ color: `var(${tone})` }} className="file-icon" aria-hidden />
  )
}
