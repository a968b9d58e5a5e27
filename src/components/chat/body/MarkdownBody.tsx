/*
 * Draws Markdown as separate memoised blocks, so that a growing reply redraws only the blocks
 * whose text has changed. The text first passes through the stream reveal and the length cap, then
 * is cut into blocks. Within a block, the part that drawnLength allows goes to the parser and the
 * rest stands below it as plain text. If drawing a block throws, OrAsTyped shows that block as
 * typed and the others stay as they are.
 */
import { memo, useState } from 'react'
import Markdown, { type Components, type Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { useT } from '../../../hooks/useT.ts'
import { Button } from '../../ui/Button.tsx'
import { drawnLength } from './drawnLength.ts'
import { ELEMENTS } from './elements.tsx'
import { useHighlighter } from './highlighter.ts'
import { markdownBlocks } from './markdownBlocks.ts'
import { OrAsTyped } from './OrAsTyped.tsx'
import { Streaming } from './streaming.ts'
import { tags, withoutHalfTag } from './tags.ts'
import { useStreamReveal } from './useStreamReveal.ts'

const CAP = 120_000
const EXTENSIONS = [remarkGfm, tags]

interface Props {
  text: string
  /** This block is the one that the stream goes into. */
  cursor?: boolean
  /** The message is being streamed. */
  streaming?: boolean
  /** For text that stands elsewhere than in a conversation. */
  elements?: Components
}

/** Text of the agent. */
export const MarkdownBody = memo(function MarkdownBody({
  text,
  cursor = false,
  streaming = false,
  elements = ELEMENTS,
}: Props) {
  const t = useT()
  const revealed = useStreamReveal(text, cursor)
  const [isWhole, setWhole] = useState(false)
  // The block that is being written is exempt, since cutting it at CAP would hide the end that the
  // reader follows.
  const isLong = !cursor && text.length > CAP
  const shown = isLong && !isWhole ? text.slice(0, CAP) : revealed
  const blocks = markdownBlocks(shown)
  // Colouring waits for the end of the stream. It looks at the shown part only, so a fence beyond
  // the cap loads nothing until the whole text is opened.
  const colours = useHighlighter(!streaming && shown.includes('```'))
  return (
    <div className={cursor ? 'markdown is-writing' : 'markdown'} dir="auto">
      <Streaming value={streaming}>
        {blocks.map((block, at) => (
          <Block
            // biome-ignore lint/suspicious/noArrayIndexKey: text is only ever added at the end
            key={at}
            text={cursor && at === blocks.length - 1 ? withoutHalfTag(block) : block}
            colours={colours}
            elements={elements}
          />
        ))}
      </Streaming>
      {isLong && (
        <Button onClick={() => setWhole(!isWhole)}>
          {isWhole ? t('md.collapseFull') : `${t('md.showFull')} · ${Math.round(text.length / 1000)}k chars`}
        </Button>
      )}
    </div>
  )
})

interface BlockProps {
  text: string
  /**
   * Must stay the same array between renders, or the memo of every block fails. The highlighter
   * hook therefore hands out module-level lists.
   */
  colours: Options['rehypePlugins']
  elements: Components
}

const Block = memo(function Block({ text, colours, elements }: BlockProps) {
  const end = drawnLength(text)
  return (
    <OrAsTyped text={text}>
      <Markdown remarkPlugins={EXTENSIONS} rehypePlugins={colours} components={elements}>
        {text.slice(0, end)}
      </Markdown>
      {end < text.length && (
        <div className="undrawn" dir="auto">
          {text.slice(end)}
        </div>
      )}
    </OrAsTyped>
  )
})
