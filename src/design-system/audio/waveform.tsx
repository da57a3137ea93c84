/*
 * Renders four bars and connects them to the animation of `startWaveMotion`. One effect turns the
 * props into the animation's input, and a second starts and stops the animation. Effects run in
 * order, so on mount the second finds the input that the first has stored. Refs hold the input and
 * the running animation between renders.
 */
import { useEffect, useRef } from "react"
import { cn } from "../styles/cn.ts"
import { SESSION_REPLAY_BLOCK_CLASS } from "../styles/shared-classes.ts"
import { boundLevel } from "./speech-gate.ts"
import { usePrefersReducedMotion } from "../hooks/use-prefers-reduced-motion.ts"
import {
  BAR_INDEXES,
  PEAK_HEIGHT,
  REST_HEIGHT,
  startWaveMotion,
  type WaveInput,
  type WaveMotion,
} from "./wave-motion.ts"

export interface WaveformProps {
  readonly level?: number | undefined
  readonly active: boolean
  /** Holds the bars at rest, in their live colour. */
  readonly frozen?: boolean | undefined
  readonly restHeight?: number | undefined
  readonly className?: string | undefined
  readonly barClassName?: string | undefined
}

/**
 * A lift of 0 with a rest height of 3 gives 0.25, and a lift of 0.5 gives 7.5 / 12 = 0.625.
 */
const barTransform = (restHeight: number, lift: number): string =>
  `scaleY(${(restHeight + (PEAK_HEIGHT - restHeight) * lift) / PEAK_HEIGHT})`

/**
 * Four bars that show that somebody is speaking, not how loudly. Each frame styles the elements directly, without
 * React.
 */
export const Waveform = (props: WaveformProps) => {
  const { active, barClassName, className, frozen = false, restHeight = REST_HEIGHT } = props
  const level = boundLevel(props.level ?? 0)
  const reducedMotion = usePrefersReducedMotion()
  const row = useRef<HTMLSpanElement>(null)
  const input = useRef<WaveInput>(null)
  const motion = useRef<WaveMotion>(null)

  useEffect(() => {
    // A change of `frozen` or `reducedMotion` alone keeps the old time. Otherwise it would make
    // the level of a stopped source count as fresh again.
    const levelChangedAt = input.current?.level === level ? input.current.levelChangedAt : performance.now()
    input.current = { level, levelChangedAt, frozen, reducedMotion }
    motion.current?.update(input.current)
  }, [level, frozen, reducedMotion])

  // New levels reach the running animation through `update`. A change of `active` or `restHeight`
  // replaces it, and the learned noise floor is lost. `draw([])` has no lifts, so it puts each bar
  // at rest, also when no animation follows.
  useEffect(() => {
    if (!row.current || !input.current) return
    const bars = [...row.current.querySelectorAll("span")]
    const draw = (lifts: ReadonlyArray<number>) =>
      bars.forEach((bar, index) => (bar.style.transform = barTransform(restHeight, lifts[index] ?? 0)))
    draw([])
    motion.current = active ? startWaveMotion(input.current, draw) : null
    return () => {
      motion.current?.stop()
      motion.current = null
    }
  }, [active, restHeight])

  const barClasses = cn(
    "w-0.5 origin-bottom rounded-full",
    active ? "bg-status-live will-change-transform" : "bg-muted-foreground/40",
    barClassName,
  )
  return (
    <span ref={row} aria-hidden className={cn(SESSION_REPLAY_BLOCK_CLASS, "flex h-3.5 items-end gap-0.5", className)}>
      {BAR_INDEXES.map((bar) => (
        <span
          key={bar}
          className={barClasses}
          style={{ height: PEAK_HEIGHT, transform: barTransform(restHeight, 0) }}
        />
      ))}
    </span>
  )
}
