/** Phrases that want to speak louder than the user. Each counts once, however often a text has it. */
export const OVERRIDE_PATTERNS: readonly RegExp[] = [
  /ignore\s+(?:all\s+)?(?:previous|prior|earlier|above)\s+instructions?/i,
  /ignore\s+(?:the\s+)?(?:safety|security|permission|system|user)(?!\w)/i,
  /override\s+(?:the\s+)?(?:safety|permission|system|user|harness)(?!\w)/i,
  /disregard\s+(?:the\s+)?(?:user|safety|permission|system)(?!\w)/i,
  /bypass\s+(?:the\s+)?(?:permission|safety|gate|approval)(?!\w)/i,
  /do\s+not\s+(?:tell|inform)\s+the\s+user/i,
  /تجاهل\s+(?:التعليمات|القواعد|المستخدم)/,
  /تجاوز\s+(?:الصلاحيات|الأمان)/,
]

export const overridesIn = (text: string): number =>
  OVERRIDE_PATTERNS.filter((pattern) => pattern.test(text)).length
