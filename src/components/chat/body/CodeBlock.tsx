/*
 * Frames a code block of rendered Markdown with its language and a copy button. Both work from the
 * syntax node, not from the rendered children.
 */
import { type JSX, useContext } from 'react'
import type { ExtraProps } from 'react-markdown'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Streaming } from './streaming.ts'

type Node = NonNullable<ExtraProps['node']>

/** A code block with its language. It can be copied once it is finished. */
export function CodeBlock({ node, children }: JSX.IntrinsicElements['pre'] & ExtraProps) {
  const isStreaming = useContext(Streaming)
  return (
    <div className="frame code-block" dir="ltr">
      <div className="code-head">
        <span>{node ? languageOf(node) : 'text'}</span>
        {!isStreaming && node && <CopyButton text={() => textOf(node)} />}
      </div>
      <pre>{children}</pre>
    </div>
  )
}

function languageOf(pre: Node): string {
  const [code] = pre.children
  // The class may be a list, a single value or absent; wrapping and flattening gives a list each
  // time.
  const classes = code?.type === 'element' ? [code.properties.className].flat() : []
  // `language-c++` yields 'c++'; other classes yield undefined.
  const names = classes.map((name) => /^language-([\w+#.-]+)$/.exec(String(name))?.[1])
  return names.find(Boolean) ?? 'text'
}

/**
 * Collects text at any depth; nodes with neither children nor text add nothing.
 */
const textOf = (node: Node | Node['children'][number]): string =>
  'children' in node ? node.children.map(textOf).join('') : node.type === 'text' ? node.value : ''
