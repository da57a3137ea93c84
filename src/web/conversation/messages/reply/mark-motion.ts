/** The keyframes of the animated mark. Lengths are in the units of its 24 × 24 box. */

export type MarkState = "bounce" | "hop" | "nudge" | "rest"

export interface Point {
  readonly x: number
  readonly y: number
}

interface DotFrame extends Point {
  /** The dot touches the bar. */
  readonly isSquashed?: boolean
  /** From 0 to 1; evenly spaced when absent. */
  readonly offset?: number
  /** Of the way to the next frame. */
  readonly easing?: string
}

interface BarFrame {
  readonly angle: number
  readonly y: number
  readonly offset?: number
  readonly easing?: string
}

export interface Motion {
  readonly ms: number
  readonly dot: ReadonlyArray<DotFrame>
  readonly bar: ReadonlyArray<BarFrame>
}

export interface Pose extends Point {
  readonly angle: number
}

export const REST: Pose = { x: 0, y: 0, angle: 0 }

const GROUND = 2
const FRAMES_PER_ARC = 12
const GLIDE_STEPS = 6
const FALL = "cubic-bezier(0.55, 0, 1, 0.45)"
const RISE = "cubic-bezier(0, 0.55, 0.45, 1)"
const LEVEL: BarFrame = { angle: 0, y: 0 }

const stepsOf = (count: number) => Array.from({ length: count }, (_, index) => (index + 1) / count)

/** Throws from one contact to the next, each a parabola whose top lies `apex` above its higher end. */
export const arcFrames = (start: Point, targets: ReadonlyArray<Point>, apex: number): ReadonlyArray<DotFrame> => [
  { ...start, isSquashed: true },
  ...targets.flatMap((to, index) => {
    const from = targets[index - 1] ?? start
    const drop = to.y - from.y
    const lift = from.y - (Math.min(from.y, to.y) - apex)
    const bow = (drop + 2 * lift + Math.sqrt((drop + 2 * lift) ** 2 - drop ** 2)) / 4
    return stepsOf(FRAMES_PER_ARC).map((p) => ({
      x: from.x + (to.x - from.x) * p,
      y: from.y + drop * p - 4 * bow * p * (1 - p),
      isSquashed: p === 1,
    }))
  }),
]

const RIGHT = { x: 2, y: GROUND }
const LEFT = { x: -8, y: GROUND }
const BELOW = { x: 0, y: GROUND }

const tap = (offset: number): ReadonlyArray<DotFrame> => [
  { ...BELOW, offset, isSquashed: true },
  { x: 0, y: 1.6, offset: offset + 0.03, easing: RISE },
]

export const MARK_LOOPS: Readonly<Record<Exclude<MarkState, "rest">, Motion>> = {
  bounce: {
    ms: 640,
    dot: arcFrames(RIGHT, [LEFT, RIGHT], 7),
    bar: [4, -5, 4].map((angle) => ({ angle, y: 0, easing: "ease-in-out" })),
  },
  hop: { ms: 560, dot: arcFrames(BELOW, [BELOW], 10), bar: [LEVEL, LEVEL] },
  nudge: {
    ms: 1500,
    dot: [
      { x: 0, y: 0, offset: 0, easing: FALL },
      ...tap(0.12),
      { x: 0, y: 0, offset: 0.28, easing: FALL },
      ...tap(0.4),
      { x: 0, y: 0, offset: 0.56 },
      { x: 0, y: 0, offset: 1 },
    ],
    bar: [0, 0.11, 0.13, 0.2, 0.39, 0.41, 0.48, 1].map((offset, index) => ({
      angle: 0,
      y: index === 2 || index === 5 ? 0.5 : 0,
      offset,
    })),
  },
}

const isNear = (one: Point, other: Point) => Math.abs(one.x - other.x) <= 0.01 && Math.abs(one.y - other.y) <= 0.01

/** The way from wherever the last motion stopped to the start of the next. Null when the dot is there already. */
export const leadInTo = (state: MarkState, { angle, ...from }: Pose): Motion | null => {
  if (state === "rest" || state === "nudge") {
    if (isNear(from, REST)) return null
    return { ms: 220, dot: [{ ...from, easing: RISE }, REST], bar: [{ angle, y: 0, easing: RISE }, LEVEL] }
  }
  const { bar, dot } = MARK_LOOPS[state]
  const to = dot[0]!
  if (isNear(from, to)) return null
  const glide = stepsOf(GLIDE_STEPS).map((p) => ({
    x: from.x + (to.x - from.x) * p,
    y: from.y + (to.y - from.y) * p ** 2,
    isSquashed: p === 1,
  }))
  return { ms: 160, dot: [from, ...glide], bar: [{ angle, y: 0, easing: "ease-in-out" }, bar[0]!] }
}
