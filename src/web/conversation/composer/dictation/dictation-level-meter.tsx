import { useEffect, useRef } from "react"
import { advanceSpeechGate, boundLevel, FRESH_SPEECH_GATE } from "#design-system/audio/speech-gate.ts"
import { usePrefersReducedMotion } from "#design-system/hooks/use-prefers-reduced-motion.ts"

export const DICTATION_METER_TICK_MS = 85

const WIDTH = 112
const HEIGHT = 20
const BAR_COUNT = 22
const PITCH = 5
const BAR_WIDTH = 2
const BAR_MAX_HEIGHT = 8
const DOT_SIZE = 1.5
/** Of the greatest height: the quietest speech still stands out from the dots. */
const SPEECH_FLOOR = 0.375

const makeMeter = (canvas: HTMLCanvasElement) => {
  const values = Array.from({ length: BAR_COUNT }, () => 0)
  const ratio = window.devicePixelRatio || 1
  const pixels = (length: number) => Math.max(1, Math.round(length * ratio))
  const context = canvas.getContext("2d")
  let colors = { bar: "", dot: "" }
  canvas.width = pixels(WIDTH)
  canvas.height = pixels(HEIGHT)

  const paint = () => {
    if (!context) return
    context.clearRect(0, 0, canvas.width, canvas.height)
    values.forEach((value, index) => {
      const width = pixels(value > 0 ? BAR_WIDTH : DOT_SIZE)
      const height = pixels(value > 0 ? value * BAR_MAX_HEIGHT : DOT_SIZE)
      const center = (WIDTH - (BAR_COUNT - index - 0.5) * PITCH) * ratio
      context.fillStyle = value > 0 ? colors.bar : colors.dot
      context.beginPath()
      context.roundRect(
        Math.round(center - width / 2),
        Math.round((canvas.height - height) / 2),
        width,
        height,
        width / 2,
      )
      context.fill()
    })
  }

  return {
    append: (value: number) => {
      values.shift()
      values.push(value)
      paint()
    },
    applyTheme: () => {
      const style = getComputedStyle(canvas)
      colors = {
        bar: style.getPropertyValue("--color-muted-foreground"),
        dot: style.getPropertyValue("--color-border"),
      }
      paint()
    },
  }
}

interface Props {
  readonly active: boolean
  readonly readLevel: () => number
}

/** The last two seconds of speech as bars, and of silence as dots. It is painted past React and the page's layout. */
export const DictationLevelMeter = ({ active, readLevel }: Props) => {
  const canvas = useRef<HTMLCanvasElement>(null)
  const meter = useRef<ReturnType<typeof makeMeter>>(null)
  const isMoving = !usePrefersReducedMotion() && active

  useEffect(() => {
    const { applyTheme } = (meter.current = makeMeter(canvas.current!))
    applyTheme()
    const observer = new MutationObserver(applyTheme)
    observer.observe(document.documentElement, { attributeFilter: ["class"] })
    return () => observer.disconnect()
  }, [])

  useEffect(() => {
    if (!isMoving) return
    let gate = FRESH_SPEECH_GATE
    let sampledAt: number | undefined
    // Samples the microphone's level straight into the drawing, so that no tick renders the composer.
    const timer = setInterval(() => {
      const [level, now] = [boundLevel(readLevel()), performance.now()]
      gate = advanceSpeechGate(gate, level, now, now - (sampledAt ?? now), false)
      sampledAt = now
      meter.current?.append(gate.speaking ? SPEECH_FLOOR + (1 - SPEECH_FLOOR) * Math.sqrt(level) : 0)
    }, DICTATION_METER_TICK_MS)
    return () => clearInterval(timer)
  }, [isMoving, readLevel])

  return <canvas ref={canvas} aria-hidden className="block" style={{ width: WIDTH, height: HEIGHT }} />
}
