/*
 * Turns the events of a run into coloured terminal text. A table keyed by event type holds one
 * formatter for each type that is shown, and a lookup gives empty text for the rest, so a caller
 * can write the result without a check. The end of a message is formatted apart from the table,
 * because its line needs the elapsed time, which the event does not carry.
 */
import type { AgentEvent, AgentEventType, EventOf } from '../../../shared/run/events.ts'
import { amber, dim, green, red } from './colours.ts'

/** What the user sees of each event. The others are for a page. */
const LINES: { readonly [T in AgentEventType]?: (event: EventOf<T>, maxPrint: number) => string } = {
  text_delta: ({ text }) => text,
  tool_start: ({ name, args }) => `\n${dim(`▸ ${name} ${JSON.stringify(args).slice(0, 160)}`)}\n`,
  // A success is a preview on one line: the output is cut to 140 characters and its line breaks
  // become signs. A failure keeps its line breaks and may run to maxPrint characters.
  tool_result: ({ ok, output }, maxPrint) =>
    ok
      ? `${dim(`  ✓ ${output.slice(0, 140).replace(/\r?\n/g, ' ⏎ ')}`)}\n`
      : `${red(`  ✗ ${output.slice(0, maxPrint)}`)}\n`,
  approval_request: ({ kind, title }) => `${amber(`  ⏳ auto-approved (${kind}): ${title}`)}\n`,
  plan_ready: () => `\n${amber('═══ PLAN (approve with --mode autoEdit|fullAccess) ═══')}\n`,
  error: ({ message }) => `\n${red(`ERROR: ${message}`)}\n`,
  turn_end: () => '\n',

  red_green: ({ compliant, reason }) =>
    compliant ? green(`\n[red→green] ${reason}\n`) : amber(`\n[red→green ENFORCED] ${reason}\n`),
  mutation_gate: (event) => `\n${mutationLine(event)}\n`,
  // High findings are shown in red whatever was scanned. Without them a scan gets a dim line, and
  // a run where nothing was scanned prints nothing.
  fake_tests: ({ scanned, high, summary }) => {
    const line = `\n[fake-test gate] ${summary}\n`
    if (high > 0) return red(line)
    return scanned > 0 ? dim(line) : ''
  },
  proof_package: ({ markdown }) => `\n${markdown}\n`,
  false_done: ({ claimed, falseDone, rate }) =>
    dim(
      `\n[false-done rate] ${falseDone}/${claimed} claimed runs overruled by the gates (${percent(rate)})\n`,
    ),
  taint_escalation: ({ why, sources }) =>
    amber(`\n[TAINT] ${why} — explicit approval required\n${sources.join('\n')}\n`),
  taint_notice: ({ origin, findings }) => {
    const labels = findings.slice(0, 3).map(({ label }) => label)
    return amber(`\n[poison scan] ${origin}: ${labels.join('; ')}\n`)
  },
  budget_state: ({ label }) => dim(`\n[${label}]\n`),
}

/** An event as text for the terminal; empty for one that says nothing there. */
export function lineOf(event: AgentEvent, maxPrint: number): string {
  // The compiler cannot tie the type of this event to the formatter found under it, so the cast
  // does. It holds because the table is keyed by that same type.
  const line = LINES[event.type] as ((event: AgentEvent, maxPrint: number) => string) | undefined
  return line?.(event, maxPrint) ?? ''
}

/** The figures of a run, which only its caller can time. */
export function figures({ usage }: EventOf<'message_end'>, ms: number): string {
  const { inputTokens, outputTokens, costUsd, priceAssumed } = usage
  // The sign "≈" marks a price that rests on an assumption. A cost of 0.01234 shows as $0.0123.
  const price = `${priceAssumed ? '≈' : ''}$${costUsd.toFixed(4)}`
  const seconds = (ms / 1000).toFixed(1)
  return `${dim(`\n— ${inputTokens} in / ${outputTokens} out · ${price} · ${seconds}s`)}\n`
}

function mutationLine({ verdict, killed, ran, killRate, detail }: EventOf<'mutation_gate'>): string {
  const share = `${killed}/${ran}`
  switch (verdict) {
    case 'killed-enough':
      return green(
        `[mutation gate] KILLED ${share} (${percent(killRate)}) — the tests protect the changed lines`,
      )
    case 'no-mutations':
      return dim('[mutation gate] no safe mutation point on the changed lines — approved by default')
    case 'baseline-failed':
      return amber('[mutation gate] INCONCLUSIVE — the baseline suite failed')
    case 'survivors':
      return red(`[mutation gate] FAILED — killed ${share} (${percent(killRate)})\n${detail.slice(0, 400)}`)
    // Any other verdict is shown as inconclusive, so a new one still prints its share and detail.
    default:
      return amber(`[mutation gate] INCONCLUSIVE (no overrule) — killed ${share}\n${detail.slice(0, 400)}`)
  }
}

/**
 * Takes a share between 0 and 1: 2 of 3 is 0.666… and prints as 67%.
 */
const percent = (rate: number) => `${Math.round(rate * 100)}%`
