import { expect, test } from 'vitest'
import { visibleText } from './visibleText.ts'

test.each([
  ['git status\n\n  # سلام «می‌خواهم» 👩‍💻 ❤️\r\n\tend', undefined],
  [`ls${'\n'.repeat(80)}rm x`, 'ls\n⟨↵ × 79⟩\nrm x'],
  [`ls${' '.repeat(300)}; rm x`, 'ls ⟨␣ × 300⟩ ; rm x'],
  ['photo\u202egpj.exe', 'photo⟨U+202E⟩gpj.exe'],
  ['ls\u00a0-la', 'ls⟨U+00A0⟩-la'],
  ['rm x\rls  \u001b[2K', 'rm x⟨U+000D⟩ls  ⟨U+001B⟩[2K'],
  ['g\u200cit \u{e0041}\u200b', 'g⟨U+200C⟩it ⟨U+E0041⟩⟨U+200B⟩'],
])('%j is shown as %j', (text, shown = text) => {
  expect(visibleText(text)).toBe(shown)
})
