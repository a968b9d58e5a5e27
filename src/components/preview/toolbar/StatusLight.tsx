/*
 * Turns a phase into a dot's class; idle adds none, and screen readers skip it.
 */
import { classes } from '../../ui/classes.ts'
import type { PreviewPhase } from '../state.ts'

const TONES = { error: 'dot-bad', loading: 'dot-live', ready: 'dot-ok', idle: '' }

export const StatusLight = ({ phase }: { phase: PreviewPhase }) => (
  <span className={classes('dot', TONES[phase])} aria-hidden />
)
