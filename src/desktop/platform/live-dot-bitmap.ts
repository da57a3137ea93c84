/** In pixels, at twice the size on screen. */
export const LIVE_DOT_SIZE = 32
const LIVE_DOT_RADIUS = 10
const LIVE_DOT_HOLLOW_RADIUS = 8
const LIVE_DOT_RED = 27
const LIVE_DOT_GREEN = 114
const LIVE_DOT_BLUE = 232

/** A filled dot for a recorded meeting, a ring for one that could be recorded. */
export type LiveDot = "live-dot" | "live-dot-hollow"

/** Edges are antialiased over one pixel. */
const opacityAt = (distance: number, dot: LiveDot): number => {
  const outer = LIVE_DOT_RADIUS + 1 - distance
  const inner = dot === "live-dot" ? 1 : distance - (LIVE_DOT_HOLLOW_RADIUS - 1)
  return Math.round(255 * Math.max(0, Math.min(1, outer, inner)))
}

/** Writes BGRA with premultiplied alpha. */
const writeLiveDotPixel = (bitmap: Buffer, index: number, opacity: number): void => {
  const part = (channel: number) => Math.round((channel * opacity) / 255)
  bitmap.set([part(LIVE_DOT_BLUE), part(LIVE_DOT_GREEN), part(LIVE_DOT_RED), opacity], index * 4)
}

export const drawLiveDot = (dot: LiveDot): Buffer => {
  const bitmap = Buffer.alloc(LIVE_DOT_SIZE * LIVE_DOT_SIZE * 4)
  const center = (LIVE_DOT_SIZE - 1) / 2
  for (let y = 0; y < LIVE_DOT_SIZE; y++) {
    for (let x = 0; x < LIVE_DOT_SIZE; x++) {
      writeLiveDotPixel(bitmap, y * LIVE_DOT_SIZE + x, opacityAt(Math.hypot(x - center, y - center), dot))
    }
  }
  return bitmap
}
