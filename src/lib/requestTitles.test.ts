import { expect, test } from 'vitest'
import type { ApprovalRequestEvent as Request } from '../../shared/run/events.ts'
import { requestTitle } from './requestTitles.ts'

test.each<[Request['kind'], string, string]>([
  ['command', 'Run DANGEROUS command', 'تشغيل أمر خطِر'],
  ['write', '[subagent] Multi-edit a.ts', '[وكيل فرعي] تعديل ملفات'],
  ['question', 'سؤال', 'سؤال'],
])('a %s request called "%s" is "%s" in Arabic', (kind, title, arabic) => {
  expect(requestTitle({ kind, title }, true)).toBe(arabic)
  expect(requestTitle({ kind, title }, false)).toBe(title)
})
