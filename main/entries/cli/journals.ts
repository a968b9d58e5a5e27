/*
 * Prints recorded runs to the terminal, either as a table of recent ones or as the story of one.
 * Both commands start from the same list of summaries; the second picks one summary, reads its
 * events and turns each into a line through a table keyed by event type. The number returned
 * becomes the exit status of the program.
 */
import type { JournalLine, JournalSummary } from '../../../shared/journal.ts'
import { journalsFolder } from '../../agent/engine/records/journal.ts'
import { listJournals, readJournal } from '../../agent/engine/records/journalReaders.ts'
import { amber, dim, green, red } from './colours.ts'

/** Lists the latest runs. */
export function printJournals(): number {
  const journals = listJournals()
  if (journals.length === 0) {
    print(dim(`no run journals yet — runs record to ${journalsFolder()}`))
    return 0
  }
  print(dim(`recent run journals (newest first) — ${journalsFolder()}`))
  print(row('started', 'session', 'events', 'outcome', 'task'))
  for (const { at, sessionId, events, outcome, task } of journals)
    print(
      row(shortTime(at), sessionId.slice(0, 13), String(events), outcome ?? 'UNFINISHED', task.slice(0, 52)),
    )
  return 0
}

/** Prints how one run went: that of a session, or the latest. */
export function printJournal([, ...args]: readonly string[]): number {
  // The command word is already dropped, so the first argument that is no option names the
  // session. Without one, the latest run is meant.
  const wanted = args.find((arg) => !arg.startsWith('--')) ?? 'latest'
  const journals = listJournals(200)
  // The list runs from newest to oldest, so its first entry is the latest. A session must be given
  // by its whole id.
  const journal = wanted === 'latest' ? journals[0] : journals.find(({ sessionId }) => sessionId === wanted)
  if (!journal) {
    const what = wanted === 'latest' ? 'any run' : `session "${wanted}"`
    process.stderr.write(`${red(`no journal found for ${what} — run \`varova journals\` to list`)}\n`)
    return 1
  }
  printHeader(journal)
  const events = readJournal(journal.file, 80)
  for (const event of events) print(eventLine(event))
  // A run without a finish event still counts as printed, and the status stays 0.
  if (!events.some(({ type }) => type === 'finish'))
    print(red('  (no finish line — the run was killed or crashed)'))
  return 0
}

const print = (line: string) => process.stdout.write(`${line}\n`)

function row(started: string, session: string, events: string, outcome: string, task: string): string {
  // The heading row passes the word "outcome" itself, which stays uncoloured.
  const end = outcome === 'outcome' ? outcome : coloured(outcome)
  // The gap is measured on the bare word, since padEnd would count the invisible colour codes too:
  // "completed" has 9 characters and gets 1 space, "UNFINISHED" has 10 and gets none.
  const gap = ' '.repeat(Math.max(0, 10 - outcome.length))
  return `  ${started.padEnd(17)} ${session.padEnd(14)} ${events.padStart(6)}  ${end}${gap} ${task}`
}

function coloured(outcome: string): string {
  if (outcome === 'completed') return green(outcome)
  return outcome === 'aborted' ? amber(outcome) : red(outcome)
}

function printHeader({ file, sessionId, at, task }: JournalSummary): void {
  const started = at ? new Date(at).toLocaleString() : '?'
  print(`journal: ${file}`)
  print(dim(`session ${sessionId} · started ${started} · task: ${task.slice(0, 160)}`))
}

function eventLine({ at, ...event }: JournalLine): string {
  const time = typeof at === 'number' ? clock(new Date(at), true) : '--:--:--'
  const { type = 'event' } = event
  const show = LINES.get(type)
  // A type without an entry is shown as dimmed JSON, cut to 140 characters. The time was taken out
  // of the event above, so it isn't repeated there.
  return show ? show(time, event) : dim(`${time}  · ${type} ${JSON.stringify(event).slice(0, 140)}`)
}

const LINES = new Map<unknown, (time: string, event: JournalLine) => string>([
  ['run', (time, { workspace }) => dim(`${time}  ▶ run · ${workspace}`)],
  [
    'tool',
    (time, { ok, name, ms }) =>
      `${time}  ${ok ? green('✓') : red('✗')} ${String(name ?? '?').padEnd(22)} ${ms ?? '?'}ms`,
  ],
  ['continue', (time, { round }) => amber(`${time}  ⟳ auto-continue · round ${round}`)],
  [
    'finish',
    (time, { outcome, summary }) =>
      `${time}  ■ finish · ${coloured(String(outcome))}${summary ? ` — ${String(summary).slice(0, 200)}` : ''}`,
  ],
])

/** As "5/3 09:07". */
function shortTime(at: number): string {
  if (!at) return '?'
  const date = new Date(at)
  // Months count from 0 in a Date, hence the 1 added.
  return `${date.getMonth() + 1}/${date.getDate()} ${clock(date)}`
}

function clock(date: Date, withSeconds = false): string {
  const parts = [date.getHours(), date.getMinutes(), ...(withSeconds ? [date.getSeconds()] : [])]
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
