/** What the model ends its last message with once the goal of its session is met. */
export const GOAL_MARKER = 'GOAL_COMPLETE'

const MARKED_LINES = new RegExp(`^([ \\t]*)${GOAL_MARKER}\\b.*$`, 'gm')

/** The answer as the user reads it: the lines that are meant for the engine are blank, and none is left at the end. */
export function stripGoalMarker(text: string): string {
  const rest = text.replace(MARKED_LINES, '$1')
  return rest === text ? text : rest.trimEnd()
}
