import { isValidElement, type ReactNode } from 'react'

/** The plain text of a label, for those who can't see it. */
export function nodeText(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (Array.isArray(node)) return node.map(nodeText).filter(Boolean).join(' ')
  return isValidElement<{ children?: ReactNode }>(node) ? nodeText(node.props.children) : ''
}
