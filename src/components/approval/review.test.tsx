/*
 * Follows a changed tool definition from the engine's event through the store to the rendered
 * card, once in each language. The event is in English both times, so the Arabic case shows that
 * title, paragraph and answers are translated on the way.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { openConversation, receive } from '../../../test/support/page/conversation.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ApprovalCard } from './ApprovalCard.tsx'

/**
 * One paragraph without a blank line: the card splits the detail at the first one and takes what
 * follows as the changed lines.
 */
const WORDS =
  'This server changed the definition of tool(s) t after they were approved. A changed description or input schema can alter what the model sees or does. Review the new definition before allowing another call.'

test.each([
  ['en', 'changed a tool definition', WORDS, ['Accept new definition', 'Refuse tool']],
  ['ar', 'تعريف أداة — راجعه', 'غيّر هذا الخادم', ['اقبل التعريف الجديد', 'ارفض الأداة']],
] as const)('a new definition is shown and answered for good, in "%s"', (language, title, words, answers) => {
  openConversation()
  useAppStore.setState(({ settings }) => ({ settings: { ...settings, language } }))
  receive({
    type: 'approval_request',
    requestId: 'r',
    kind: 'mcp_elicitation',
    title: 'MCP server "X" changed a tool definition — review',
    detail: `${WORDS}\n\nt:\n- description: Old.\n+ description: New.`,
    payload: { isReview: true, allowText: true },
  })
  const { container } = render(<ApprovalCard />)
  expect(screen.getByRole('heading').textContent).toContain(title)
  expect(container.querySelector('p')?.textContent).toContain(words)
  // The sign "+" marks a line as "is", and each line gets its line break back.
  expect(container.querySelector('[data-side="is"]')?.textContent).toBe('+ description: New.\n')
  expect(screen.getAllByRole('button').map((button) => button.querySelector('span')?.textContent)).toEqual(
    answers,
  )
  // The request allows a text, but a review takes none: its form is chosen before allowText is
  // looked at.
  expect(screen.queryByRole('textbox')).toBe(null)
})
