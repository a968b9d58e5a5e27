/** A file or folder of the workspace tree. */
export interface TreeEntry {
  name: string
  /** In the form of the operating system. */
  path: string
  type: 'dir' | 'file'
  /** Of a folder: folders first, then by name. */
  children?: TreeEntry[]
}

/** One line that a content search found. */
export interface SearchHit {
  path: string
  /** From 1. */
  line: number
  text: string
}
