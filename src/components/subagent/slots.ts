/** The map of a team, in its own units. */
export const MAP = { width: 460, height: 380, x: 230, y: 190, slots: 5, ring: 19 }

const SPOKE = 120
/** Where the line to a slot's name begins and bends, as seen from the slot. */
const [LEADER_FROM, LEADER_TO] = [23, 34]
const LEADER_LENGTH = 15
const LEADER_GAP = 4

export interface Slot {
  x: number
  y: number
  /** The line to its name. */
  leader: string
  bend: { x: number; y: number }
  name: { x: number; side: 'start' | 'end' }
}

/** A place on the circle around the lead agent: the first stands above it, the others follow clockwise. */
export function slotAt(at: number): Slot {
  const angle = ((at * 360) / MAP.slots - 90) * (Math.PI / 180)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const along = (distance: number) => ({ x: MAP.x + cos * distance, y: MAP.y + sin * distance })
  const start = along(SPOKE + LEADER_FROM)
  const bend = along(SPOKE + LEADER_TO)
  const way = cos < -0.01 ? -1 : 1
  const end = bend.x + way * LEADER_LENGTH
  return {
    ...along(SPOKE),
    leader: `M${round(start.x)} ${round(start.y)}L${round(bend.x)} ${round(bend.y)}H${round(end)}`,
    bend,
    name: { x: end + way * LEADER_GAP, side: way < 0 ? 'end' : 'start' },
  }
}

const round = (value: number): number => Math.round(value * 100) / 100

const TICK_STEP = 10

/** The notches around the map, every third one longer. */
export const TICKS: readonly string[] = Array.from({ length: 360 / TICK_STEP }, (_, at) => {
  const angle = at * TICK_STEP * (Math.PI / 180)
  const point = (radius: number) =>
    `${round(MAP.x + Math.cos(angle) * radius)} ${round(MAP.y + Math.sin(angle) * radius)}`
  return `M${point(at % 3 === 0 ? 174 : 177)}L${point(182)}`
})

/** A role as the map names it. */
export const roleOnMap = (role: string): string =>
  role
    .toUpperCase()
    .replace(/[^A-Z0-9_-]/g, '')
    .slice(0, 10)
