/*
 * Draws a small icon for a preview target, chosen by its kind unless the runtime is 'custom',
 * which has its own icon.
 */
import { FileBox, FileCode, FolderOpen, Server, SquareTerminal } from 'lucide-react'
import type { PreviewTarget } from '../../../shared/workspace/preview.ts'

const ICONS = { dev: Server, static: FolderOpen, file: FileCode, artifact: FileBox }

export function TargetIcon({ target: { kind, runtime } }: { target: PreviewTarget }) {
  const Icon = runtime === 'custom' ? SquareTerminal : ICONS[kind]
  return <Icon size={14} aria-hidden />
}
