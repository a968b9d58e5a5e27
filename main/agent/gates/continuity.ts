const HEADER = '[LONG-RUN CONTINUITY — carried across compaction]\n'
const PREAMBLE_CHARS = 6_000
const TASK_CHARS = 1_200
const ITEM_CHARS = 400
const MAX_FILES = 300
const MAX_COMMANDS = 30

/**
 * What a run must not forget when its older conversation is folded into a summary. It stands outside the
 * conversation, and only informs the model.
 */
export class ContinuityLedger {
  private originalTask = ''
  private files: string[] = []
  private testCommands: string[] = []

  setOriginalTask(text: string): void {
    const task = text.trim().slice(0, TASK_CHARS)
    if (task) this.originalTask = task
  }

  addFile(path: string): void {
    this.files = newestFirst(path, this.files, MAX_FILES)
  }

  addTestCommand(command: string): void {
    this.testCommands = newestFirst(command, this.testCommands, MAX_COMMANDS)
  }

  /** Whole sections as far as they fit, the most important first. */
  preamble(budget = PREAMBLE_CHARS): string {
    const task = this.originalTask && `ORIGINAL TASK (still authoritative):\n${this.originalTask}`
    const sections = [
      task,
      this.files.length > 0 && `FILES TOUCHED THIS RUN (${this.files.length}):\n${this.files.join(', ')}`,
      this.testCommands.length > 0 &&
        ['VERIFICATION COMMANDS SEEN:', ...this.testCommands.map((command) => `- ${command}`)].join('\n'),
    ]
    const kept: string[] = []
    let used = HEADER.length
    for (const section of sections) {
      if (!section) continue
      const cost = section.length + (kept.length > 0 ? 2 : 0)
      if (used + cost > budget) continue
      kept.push(section)
      used += cost
    }
    if (kept.length === 0 && task) return (HEADER + task).slice(0, budget)
    return HEADER + kept.join('\n\n')
  }
}

function newestFirst(item: string, list: readonly string[], max: number): string[] {
  const text = item.trim().slice(0, ITEM_CHARS)
  return text ? [...new Set([text, ...list])].slice(0, max) : [...list]
}
