/*
 * Draws one row of the assistant and chooses its form from the message. A gate line and an engine
 * record each have a row of their own and return early; an error becomes a notice, and the rest
 * goes through `ReplyBody`. That shows an aside as plain text and hands other replies to
 * `ModelText`, which parts the thinking from the Markdown. Figures and actions follow below.
 */
import { useMemo } from 'react'
import { originOf, speakerOf } from '../../../../shared/run/rows.ts'
import { useCopy } from '../../../hooks/useCopy.ts'
import { useT } from '../../../hooks/useT.ts'
import { splitThinkingSegments } from '../../../lib/run/thinking.ts'
import { MarkdownBody } from '../body/MarkdownBody.tsx'
import { ThinkingPanel } from '../body/ThinkingPanel.tsx'
import { UsageLine } from '../body/UsageLine.tsx'
import { EngineMetaRow } from '../cards/EngineMetaRow.tsx'
import { GateRow } from '../cards/GateRow.tsx'
import { parseGateLine } from '../cards/gateLines.ts'
import { useTimeOfDay } from '../hooks/useTimeOfDay.ts'
import { ErrorNotice } from '../parts/ErrorNotice.tsx'
import { isErrorRow } from '../parts/errorDisplay.ts'
import { MessageActions } from '../parts/MessageActions.tsx'
import { parseEngineJson } from '../tool/engineJson.ts'
import type { MessageRowProps } from './MessageRow.tsx'

type Props = Omit<MessageRowProps, 'result'>

export function AssistantRow({ msg, canRetry, onRetry, turnStart }: Props) {
  const { content, streaming = false, timestamp } = msg
  // The header shows the part after the last slash, so `a/b` reads `b`, and keeps the full name in
  // the title.
  const model = speakerOf(msg)
  const t = useT()
  const time = useTimeOfDay()(timestamp)
  const { copied, copy } = useCopy()
  const isError = isErrorRow(msg)
  // What the engine says in the agent's place stands for itself.
  const gate = isError ? undefined : parseGateLine(content)
  // This return and the next one stand below all the hooks of the component, which must run in the
  // same order on each render. A new hook belongs above them.
  if (gate) return <GateRow gate={gate} content={content} />
  // The parsed record serves only as a yes or no here; the row is given the text. A reply that is
  // still streaming stays in the ordinary body until it has ended.
  if (!streaming && !isError && parseEngineJson(content)) return <EngineMetaRow content={content} />

  // Only what the agent has said can be asked for again, or judged.
  const isAside = originOf(msg) === 'aside'
  // Without a handler, neither the error notice nor the actions are given a way to retry.
  const retry = canRetry && !isAside ? onRetry : undefined
  // This goes along with feedback: a reply of 300 characters is cut to its first 120 and an
  // ellipsis. Errors, asides and replies still streaming pass no context at all.
  const context = content.length > CONTEXT_LENGTH ? `${content.slice(0, CONTEXT_LENGTH)}…` : content
  return (
    <article className="reply-row">
      {turnStart && !isError && (
        <header className="row-gutter">
          <span className={streaming ? 'dot dot-live' : 'dot'} aria-hidden />
          <span>{t('app.name')}</span>
          <span aria-hidden>·</span>
          <time>{time}</time>
          {model && (
            <span className="row-stamp" title={model} dir="ltr">
              {model.split('/').at(-1) || model}
            </span>
          )}
        </header>
      )}
      {isError ? <ErrorNotice row={msg} onRetry={retry} /> : <ReplyBody msg={msg} />}
      <UsageLine msg={msg} />
      {/* A run that ended without a word leaves a row with nothing but its figures. */}
      {content.trim() && (
        <MessageActions
          onCopy={() => copy(content)}
          copied={copied}
          onRetry={retry}
          feedbackContext={isError || streaming || isAside ? undefined : context}
          model={model}
          time={time}
        />
      )}
    </article>
  )
}

const CONTEXT_LENGTH = 120

/**
 * Choosing between two components keeps the `useMemo` of `ModelText` out of a condition.
 */
function ReplyBody({ msg }: Pick<Props, 'msg'>) {
  // What the program says is no Markdown: its lists stand line by line.
  if (originOf(msg) !== 'aside') return <ModelText msg={msg} />
  return (
    <div className="aside-text" dir="auto">
      {msg.content}
    </div>
  )
}

/**
 * Thinking can come from two places, the message's own field and segments inside its text, and
 * both end up in one panel above the answer. While streaming, the cursor is given to the last
 * Markdown text alone.
 */
function ModelText({ msg }: Pick<Props, 'msg'>) {
  const { content, streaming = false, thinking = '', thinkMs } = msg
  // The split depends on the content alone, so a render for another reason reuses it.
  const segments = useMemo(() => splitThinkingSegments(content), [content])
  const texts = segments.filter(({ type }) => type === 'md')
  const thoughts = segments.filter(({ type }) => type === 'thinking').map(({ text }) => text)
  // The field comes first, then the segments in their order, with an empty line between them.
  // Blank ones are dropped, so a reply without any thinking gives an empty string and no panel.
  const reasoning = [thinking, ...thoughts].filter((text) => text.trim()).join('\n\n')
  return (
    <>
      {reasoning && (
        <ThinkingPanel text={reasoning} active={streaming} answered={texts.length > 0} thinkMs={thinkMs} />
      )}
      {texts.map(({ text }, at) => (
        <MarkdownBody
          // biome-ignore lint/suspicious/noArrayIndexKey: text is only ever added at the end
          key={at}
          text={text}
          streaming={streaming}
          cursor={streaming && at === texts.length - 1}
        />
      ))}
    </>
  )
}
