/** What a run has really done, against which its words are held. */
export interface ClaimEvidence {
  /** Only their names count, without the folders. */
  filesTouched: readonly string[]
  commands: readonly string[]
  testsRun: boolean
}

export interface Claim {
  claim: string
  kind: 'test' | 'file-edit' | 'command' | 'other'
  supported: boolean
}

export interface ClaimAudit {
  claims: Claim[]
  unsupportedCount: number
  summary: string
}

const MAX_CLAIMS = 200

/** Takes every sentence of an answer for a claim, and looks whether something that was done speaks for it. */
export function auditClaims(finalText: string, evidence: ClaimEvidence): ClaimAudit {
  const proof = {
    names: new Set(evidence.filesTouched.map(baseName)),
    words: new Set(evidence.commands.flatMap((command) => wordsOf(command, NO_COMMAND_WORD))),
    testsRun: evidence.testsRun,
  }
  const claims = sentencesOf(finalText)
    .slice(0, MAX_CLAIMS)
    .map((sentence) => classified(sentence, proof))
  const unsupportedCount = claims.filter(({ supported }) => !supported).length
  const noun = claims.length === 1 ? 'claim' : 'claims'
  return { claims, unsupportedCount, summary: `${claims.length} ${noun}, ${unsupportedCount} unevidenced` }
}

interface Proof {
  names: ReadonlySet<string>
  words: ReadonlySet<string>
  testsRun: boolean
}

const MAX_CHARS = 240

/** The first kind that fits holds. */
function classified(sentence: string, { names, words, testsRun }: Proof): Claim {
  const claim = sentence.length > MAX_CHARS ? `${sentence.slice(0, MAX_CHARS)}…` : sentence
  if (SAYS_TESTED.some((words) => words.test(sentence))) return { claim, kind: 'test', supported: testsRun }

  const files = SAYS_EDITED.some((verb) => verb.test(sentence)) ? filesIn(sentence) : []
  if (files.length > 0)
    return { claim, kind: 'file-edit', supported: files.every((file) => names.has(baseName(file))) }

  const tools = SAYS_RAN.some((verb) => verb.test(sentence)) ? toolsIn(sentence) : []
  if (tools.length > 0)
    return { claim, kind: 'command', supported: tools.some((tool) => words.has(stem(tool))) }
  return { claim, kind: 'other', supported: true }
}

/** A letter after the last point tells a file from a number. It begins with a word: no text is read twice. */
const FILE = /(?<![\w@])[\w@][\w@./\\:-]*\.[A-Za-z][A-Za-z0-9]{0,7}/
const SENTENCE_END = /[.!?؛؟\n]+/

/** The points in the names of files end no sentence. */
function sentencesOf(text: string): string[] {
  const files: string[] = []
  const masked = text.replaceAll('\0', '').replace(everywhere(FILE), (file) => `\0${files.push(file) - 1}\0`)
  return masked
    .split(SENTENCE_END)
    .map((piece) => piece.replaceAll(/\0(\d+)\0/g, (_, index) => files[Number(index)] ?? '').trim())
    .filter(Boolean)
}

/** "e.g" is none. */
const filesIn = (sentence: string): string[] =>
  (sentence.match(everywhere(FILE)) ?? []).filter((file) => file.lastIndexOf('.') >= 2)

const toolsIn = (sentence: string): string[] =>
  wordsOf(sentence, NO_TOOL_WORD).filter((word) => TOOL_WORDS.has(word))

const NO_TOOL_WORD = /[^a-z0-9_@./\\:+-]+/
const NO_COMMAND_WORD = /[^a-z0-9_@./\\:-]+/

/** Each word as it stands, and without the ending of a plural. */
const wordsOf = (text: string, between: RegExp): string[] =>
  text
    .toLowerCase()
    .split(between)
    .filter(Boolean)
    .flatMap((word) => [word, stem(word)])

const stem = (word: string): string => (word.length > 3 && word.endsWith('s') ? word.slice(0, -1) : word)

const baseName = (path: string): string => path.slice(path.search(/[^/\\]*$/)).toLowerCase()

const everywhere = (pattern: RegExp): RegExp => new RegExp(pattern, 'g')

/* `\b` and `\w` know only ASCII: Arabic words are sought anywhere, also inside longer ones. */

const SAYS_TESTED = [
  /\btests?\s+(?:all\s+)?(?:pass|passed|passing|green|succeed|succeeds|succeeded)\b/i,
  /\b(?:tests?|suite)\s+(?:is|are|looks)\s+green\b/i,
  /الاختبارات\s+(?:(?:كلها|جميعها)\s+)?(?:ناجحة|خضراء|نجحت|تنجح)/,
  /(?:نجحت|تنجح|اجتازت)\s+(?:(?:كل|جميع)\s+)?الاختبارات/,
]
const SAYS_EDITED = [
  /\b(?:edit|edited|update|updated|wrote|rewrote|created|modified|removed|deleted|fixed|refactored|patched)\b/i,
  /عدّلت|حدّثت|كتبت|أنشأت|أنشأ|حذفت|أصلحت|صلحت/,
]
const SAYS_RAN = [
  /\b(?:ran|run|execute|executed|built|rebuilt|install|installed|invoke|invoked)\b/i,
  /شغّلت|شغلت/,
]

const TOOL_WORDS: ReadonlySet<string> = new Set([
  ...['npm', 'npx', 'node', 'tsc', 'esbuild', 'vite', 'webpack', 'jest', 'vitest', 'mocha'],
  ...['pytest', 'python', 'python3', 'pip', 'pip3', 'go', 'cargo', 'rustc', 'make', 'cmake'],
  ...['gradle', 'mvn', 'maven', 'yarn', 'pnpm', 'bun', 'deno', 'gcc', 'clang', 'javac'],
  ...['dotnet', 'swift', 'php', 'ruby', 'rake', 'eslint', 'prettier', 'ruff', 'mypy', 'black'],
  ...['flake8', 'pylint', 'shellcheck', 'git', 'docker', 'kubectl', 'curl', 'wget'],
  ...['test', 'tests', 'build', 'lint', 'compile', 'check', 'install', 'ci', 'suite'],
])
