import type { Components } from 'react-markdown'
import { CodeBlock } from './CodeBlock.tsx'
import { Link } from './Link.tsx'

/**
 * How Markdown is drawn. The style sheet lets each line of text run in its own direction. An element that also has a
 * mark at its side takes `dir`: the browser then looks at its text, and past code, which always runs left to right.
 */
export const ELEMENTS: Components = {
  a: Link,
  blockquote: ({ node, ...quote }) => <blockquote {...quote} dir="auto" />,
  code: ({ node, ...code }) => <code {...code} dir="ltr" />,
  details: ({ node, ...fold }) => <details {...fold} dir="auto" />,
  // The page loads no picture from elsewhere: what it shows is said instead.
  img: ({ alt }) => alt,
  li: ({ node, ...item }) => <li {...item} dir="auto" />,
  pre: CodeBlock,
  table: ({ node, ...table }) => (
    <div className="table-scroll">
      <table {...table} />
    </div>
  ),
}
