import { useLayoutEffect, useRef } from "react"
import { usePrefersReducedMotion } from "#design-system/hooks/use-prefers-reduced-motion.ts"
import { MARK_BAR, MARK_BAR_PATH, MARK_DOT } from "#design-system/icons/orvo-logo.tsx"
import { leadInTo, MARK_LOOPS, type MarkState, type Motion, type Pose, REST } from "./mark-motion.ts"

const BOX = 24

const originAt = (x: number, y: number) => ({ transformOrigin: `${(100 * x) / BOX}% ${(100 * y) / BOX}%` })
const DOT_ORIGIN = originAt(MARK_DOT.cx, MARK_DOT.cy)
const BAR_ORIGIN = originAt(BOX / 2, MARK_BAR.y)

interface Shapes {
  readonly dot: HTMLElement
  readonly bar: HTMLElement
  /** Pixels in one unit of the box. */
  readonly unit: number
}

const play = ({ bar, dot, unit }: Shapes, motion: Motion, options?: KeyframeAnimationOptions) => {
  const timing = { duration: motion.ms, ...options }
  const dotFrames = motion.dot.map(({ easing = "linear", isSquashed, offset = null, x, y }) => ({
    translate: `${x * unit}px ${y * unit}px`,
    scale: isSquashed ? "1.12 0.86" : "1 1",
    easing,
    offset,
  }))
  const barFrames = motion.bar.map(({ angle, easing = "linear", offset = null, y }) => ({
    translate: `0 ${y * unit}px`,
    rotate: `${angle}deg`,
    easing,
    offset,
  }))
  return [dot.animate(dotFrames, timing), bar.animate(barFrames, timing)]
}

const poseOf = ({ bar, dot, unit }: Shapes): Pose => {
  const [x = 0, y = 0] = getComputedStyle(dot)
    .translate.split(" ")
    .map((length) => (Number.parseFloat(length) || 0) / unit)
  return { x, y, angle: Number.parseFloat(getComputedStyle(bar).rotate) || 0 }
}

/**
 * The product's mark in motion. Each shape is an HTML layer of its own, which the compositor moves: inside one SVG every
 * frame would be painted on the main thread, beside the streaming text.
 */
export const AnimatedMark = ({ state, size = 24 }: { readonly state: MarkState; readonly size?: 24 | 28 }) => {
  const isStill = usePrefersReducedMotion()
  const dot = useRef<HTMLSpanElement>(null)
  const bar = useRef<HTMLSpanElement>(null)
  const stoppedAt = useRef(REST)

  useLayoutEffect(() => {
    if (isStill || !dot.current || !bar.current) return
    const shapes = { dot: dot.current, bar: bar.current, unit: size / BOX }
    const leadIn = leadInTo(state, stoppedAt.current)
    const running = [
      ...(leadIn ? play(shapes, leadIn) : []),
      ...(state === "rest" ? [] : play(shapes, MARK_LOOPS[state], { delay: leadIn?.ms ?? 0, iterations: Infinity })),
    ]
    return () => {
      stoppedAt.current = poseOf(shapes)
      for (const animation of running) {
        // Cancelling rejects this promise, which nobody waits for.
        animation.finished.catch(() => {})
        animation.cancel()
      }
    }
  }, [isStill, size, state])

  return (
    <span
      aria-hidden
      data-mark-state={isStill ? "rest" : state}
      className="relative block shrink-0 animate-fade-in"
      style={{ width: size, height: size }}
    >
      <span ref={bar} className="absolute inset-0" style={BAR_ORIGIN}>
        <svg viewBox="0 0 24 24" className="size-full stroke-foreground">
          <path d={MARK_BAR_PATH} strokeWidth={MARK_BAR.strokeWidth} strokeLinecap="round" />
        </svg>
      </span>
      <span ref={dot} className="absolute inset-0" style={DOT_ORIGIN}>
        <svg viewBox="0 0 24 24" className="size-full fill-primary">
          <circle {...MARK_DOT} />
        </svg>
      </span>
    </span>
  )
}
