/**
 * A cat that waves, for a library with nothing in it yet: 80 frames, over and over. In this version of the format a
 * colour runs from 0 to 255.
 */

const FRAMES = 80
/** Longer than the loop, so no layer ends before it. */
const LAYER_FRAMES = 750

type Point = readonly [x: number, y: number]
type Colour = readonly [red: number, green: number, blue: number]

const FUR: Colour = [240, 160, 90]
const FUR_DARK: Colour = [214, 128, 62]
const CREAM: Colour = [255, 243, 226]
const INK: Colour = [66, 44, 36]
const PINK: Colour = [232, 118, 118]
const SHADE: Colour = [226, 205, 178]

/**
 * A value that does not change, in the form Lottie wants: `a: 0` says that `k` is the value itself
 * and not a list of keyframes.
 */
const still = (k: unknown) => ({ a: 0, k })

/** Glides from one value to the next; with `holds`, it jumps. */
const moving = (steps: readonly (readonly [frame: number, ...value: number[]])[], holds = false) => ({
  a: 1,
  k: steps.map(([t, ...s]) => (holds ? { t, s, h: 1 } : { t, s, i: { x: 0.5, y: 1 }, o: { x: 0.5, y: 0 } })),
})

/**
 * `at` is a plain point and cannot move, while `turn` and `opacity` must already be wrapped by
 * `still` or `moving`.
 */
interface Placement {
  at?: Point
  turn?: object
  opacity?: object
}

/**
 * Serves whole layers and the groups within them. Opacity and scale are percentages, the turn is
 * in degrees. With the anchor at [0, 0] a thing turns about its own origin, so its shapes are
 * drawn from the pivot: the tail's line starts at [0, 0] and swings about its root.
 */
const placed = ({ at = [0, 0], turn = still(0), opacity = still(100) }: Placement) => ({
  o: opacity,
  r: turn,
  p: still(at),
  a: still([0, 0]),
  s: still([100, 100]),
})

/**
 * The fourth number is the opacity of the colour, on the same scale as the other three.
 */
const fill = (colour: Colour) => ({ ty: 'fl', c: still([...colour, 255]), o: still(100) })
/** With round ends and corners. */
const stroke = (colour: Colour, width: number) => ({
  ty: 'st',
  c: still([...colour, 255]),
  o: still(100),
  w: still(width),
  lc: 2,
  lj: 2,
})
/**
 * `at` is the centre, and `size` the full width and height.
 */
const oval = (at: Point, size: Point) => ({ ty: 'el', p: still(at), s: still(size) })

/** A line through the points, each with the handles that bend it. */
const line = (points: readonly Point[], bends: readonly Point[] = [], closed = false) => ({
  ty: 'sh',
  closed,
  ks: still({
    v: points,
    i: points.map((_, at) => (bends[at] ?? [0, 0]).map((way) => -way)),
    o: points.map((_, at) => bends[at] ?? [0, 0]),
  }),
})

/**
 * A fill or stroke paints the shapes listed before it, so it comes after them, and the group's own
 * transform closes the list. Of two groups side by side the first is in front.
 */
const group = (placement: Placement, ...it: object[]) => ({
  ty: 'gr',
  it: [...it, { ty: 'tr', ...placed(placement) }],
})

/**
 * `at` counts from the origin of the layer named in `on`. The head, at [0, -110] on `movement` at
 * [400, 410], rests at [400, 300] and rocks along with it, as does what the head carries.
 */
interface Layer extends Placement {
  name: string
  /** The layer that carries this one along. */
  on?: string
  /**
   * Without shapes a layer is written as a null layer, which draws nothing but can still carry
   * others.
   */
  shapes?: readonly object[]
}

/**
 * Jumps to `closed` at frame 46 and back at 50, about a sixth of a second at 25 frames a second.
 * The open and the closed eyes use opposite values, so one pair shows at a time.
 */
const blink = (open: number, closed: number) =>
  moving(
    [
      [0, open],
      [46, closed],
      [50, open],
    ],
    true,
  )

/** From the front to the back. */
const CAT: readonly Layer[] = [
  {
    name: 'whiskers',
    on: 'head',
    shapes: [-1, 1].map((side) =>
      group(
        {},
        line([
          [side * 118, 36],
          [side * 196, 22],
        ]),
        line([
          [side * 118, 58],
          [side * 194, 66],
        ]),
        stroke(INK, 6),
      ),
    ),
  },
  {
    name: 'nose',
    on: 'head',
    shapes: [group({ at: [0, 34] }, oval([0, 0], [34, 24]), fill(PINK))],
  },
  {
    name: 'mouth',
    on: 'head',
    shapes: [group({ at: [0, 74] }, oval([0, 0], [46, 40]), fill(INK))],
  },
  {
    name: 'eyes',
    on: 'head',
    opacity: blink(100, 0),
    shapes: [-72, 72].flatMap((x) => [
      group({ at: [x, -10] }, oval([8, -10], [13, 13]), fill(CREAM)),
      group({ at: [x, -10] }, oval([0, 0], [40, 50]), fill(INK)),
    ]),
  },
  {
    name: 'closed eyes',
    on: 'head',
    opacity: blink(0, 100),
    shapes: [-72, 72].map((x) =>
      group(
        { at: [x, -6] },
        line(
          [
            [-22, 0],
            [22, 0],
          ],
          [
            [12, 16],
            [12, -16],
          ],
        ),
        stroke(INK, 9),
      ),
    ),
  },
  {
    name: 'head',
    on: 'movement',
    at: [0, -110],
    shapes: [
      group({ at: [0, 62] }, oval([0, 0], [150, 104]), fill(CREAM)),
      group({}, oval([0, 0], [330, 270]), fill(FUR)),
    ],
  },
  {
    name: 'ears',
    on: 'movement',
    at: [0, -110],
    shapes: [-1, 1].flatMap((side) => [
      ear(side, 0.5, PINK), // the inside
      ear(side, 1, FUR_DARK),
    ]),
  },
  {
    name: 'front paws',
    on: 'body',
    shapes: [
      group({ at: [-46, 128] }, oval([0, 0], [78, 56]), fill(CREAM)),
      group(
        {
          at: [112, -36],
          turn: moving([
            [0, 0],
            [10, 22],
            [20, -8],
            [30, 22],
            [40, 0],
            [FRAMES, 0],
          ]),
        },
        group({ at: [74, -96] }, oval([0, 0], [70, 66]), fill(CREAM)),
        group(
          {},
          line([
            [0, 0],
            [66, -84],
          ]),
          stroke(FUR, 58),
        ),
      ),
    ],
  },
  {
    name: 'left hind leg',
    on: 'body',
    at: [-118, 118],
    shapes: [group({}, oval([0, 0], [120, 76]), fill(FUR_DARK))],
  },
  {
    name: 'right hind leg',
    on: 'body',
    at: [118, 118],
    shapes: [group({}, oval([0, 0], [120, 76]), fill(FUR_DARK))],
  },
  {
    name: 'body',
    at: [400, 560],
    shapes: [
      group({ at: [0, 30] }, oval([0, 0], [150, 190]), fill(CREAM)),
      group({}, oval([0, 0], [270, 300]), fill(FUR)),
    ],
  },
  {
    name: 'tail',
    on: 'body',
    at: [-104, 92],
    turn: moving([
      [0, -6],
      [40, 10],
      [FRAMES, -6],
    ]),
    shapes: [
      group(
        {},
        line(
          [
            [0, 0],
            [-136, -136],
          ],
          [
            [-130, 20],
            [30, -50],
          ],
        ),
        stroke(FUR_DARK, 44),
      ),
    ],
  },
  { name: 'shadow', at: [400, 704], shapes: [group({}, oval([0, 0], [420, 56]), fill(SHADE))] },
  // Nothing to see: it rocks the head.
  {
    name: 'movement',
    at: [400, 410],
    turn: moving([
      [0, -3],
      [40, 4],
      [FRAMES, -3],
    ]),
  },
]

/**
 * `side` is -1 or 1 and mirrors the ear. `CAT` calls this while the module loads, so it must stay
 * a hoisted function declaration; a `const` down here would not be ready yet.
 */
function ear(side: number, size: number, colour: Colour) {
  const corners: Point[] = [
    [side * -62 * size, 58 * size],
    [side * 34 * size, -74 * size],
    [side * 56 * size, 62 * size],
  ]
  // The outline has the colour of the fill and only rounds the corners. Its width shrinks with the
  // ear, from 22 to 11 for the inside.
  return group({ at: [side * 104, -112] }, line(corners, [], true), fill(colour), stroke(colour, 22 * size))
}

/**
 * Layers are numbered from 1 in the order of `CAT`: `head`, the sixth, gets 6. An unknown name
 * gives 0, which no layer has, and of two equal names the first wins, so names must be unique.
 */
const numberOf = (name: string) => CAT.findIndex((layer) => layer.name === name) + 1

const span = { ip: 0, op: LAYER_FRAMES, st: 0, sr: 1, bm: 0 }

/**
 * 80 frames at 25 a second make a loop of 3.2 seconds. Each movement ends on the value it began
 * with, so the start over is not seen. `v` affects how colours are read, so it cannot be raised on
 * its own. The background comes last to lie behind everything, and its number follows those of the
 * cat.
 */
export const GREETING_ANIMATION = {
  v: '4.0.0',
  fr: 25,
  ip: 0,
  op: FRAMES,
  w: 800,
  h: 800,
  assets: [],
  layers: [
    ...CAT.map(({ name, on, shapes, ...placement }, at) => ({
      ...span,
      ind: at + 1,
      nm: name,
      ...(on && { parent: numberOf(on) }),
      ...(shapes ? { ty: 4, shapes } : { ty: 3 }),
      ks: placed(placement),
    })),
    {
      ...span,
      ind: CAT.length + 1,
      nm: 'background',
      ty: 1,
      sw: 800,
      sh: 800,
      sc: '#fbeedd',
      ks: placed({}),
    },
  ],
}
