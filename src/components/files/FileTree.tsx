import type { FilesProps } from '../../hooks/surfaces.ts'

export const FileTree = (_props: FilesProps) => null
