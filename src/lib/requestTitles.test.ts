import { expect, test } from 'vitest'
import type { ApprovalRequestEvent as Request } from '../../shared/run/events.ts'
import { requestTitle } from '../../shared/run/requestTitles.ts'
import { requestDetail } from './requestDetails.ts'

test.each<[Request['kind'], string, string]>([
  ['command', 'Run DANGEROUS command', 'تشغيل أمر خطِر'],
  ['write', '[subagent] Multi-edit a.ts', '[وكيل فرعي] تعديل ملفات'],
  ['command', 'Start language server: rust', 'تشغيل خادم لغة: rust'],
  ['question', 'سؤال', 'سؤال'],
  [
    'mcp_elicitation',
    'MCP server "طقس" changed a tool definition — review',
    'غيّر خادم MCP \u2068"طقس"\u2069 تعريف أداة — راجعه',
  ],
  [
    'mcp_elicitation',
    'Sign in at login.test for "X"?',
    'تسجيل الدخول في \u2068login.test\u2069 من أجل \u2068"X"\u2069؟',
  ],
])('a %s request called "%s" is "%s" in Arabic', (kind, title, arabic) => {
  expect(requestTitle({ kind, title }, true)).toBe(arabic)
  expect(requestTitle({ kind, title }, false)).toBe(title)
})

test('what the agent notes of a command is in Arabic, and the command stays as it is', () => {
  const command = 'git push -f\n[risk: WARN — sudo (elevated privileges)]\n'
  const detail = `[risk: DANGER — git push --force; something new]\n\n${command}`
  expect(requestDetail({ detail }, false)).toBe(detail)
  expect(requestDetail({ detail }, true)).toBe(
    `\u2067خطر: الكتابة فوق ما في المستودع البعيد؛ something new\u2069\n\n${command}`,
  )
  expect(requestDetail({ detail: command }, true)).toBe(command)
})

test('a blank between a note and what it is about stands between them', () => {
  const detail = 'node p.js\nEvaluates at p.js:3: i == 1'
  expect(requestDetail({ detail }, true)).toBe('node p.js\n\u2067يُنفَّذ عند\u2069 p.js:3: i == 1')
})

test('whoever set a budget is asked in their language, with the figures of the run', () => {
  const spent = 'task budget exhausted: $1.100 spent, limit $1.00. Finish with what you have or stop cleanly.'
  const offer =
    'Approve to keep going with another $1.00 of headroom (you will be asked again at the next crossing), or deny to have the agent wrap up with a status summary.'
  const arabic = requestDetail({ detail: `${spent}\n\n${offer}` }, true)
  expect(arabic).toContain('أُنفق \u2068$1.100\u2069 من \u2068$1.00\u2069.')
  expect(arabic).not.toMatch(/[a-z]/i)
})
