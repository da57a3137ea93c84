import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { nativeImage } from "../src/local/desktop-shell/images.ts"

/**
 * `node scripts/draw-tray-icons.ts` regenerates the files in src/desktop/assets. Coordinates are points of a 16 × 16
 * icon. The logo is drawn at two thirds of its size, with its straight edges aligned to whole pixels.
 */
const SIZE = 16
const SAMPLES = 16
const FOLDER = join(import.meta.dirname, "../src/desktop/assets")

type Shape = (x: number, y: number) => boolean
type Layer = readonly [shape: Shape, color: string]

/** A line with round caps. */
const stroke =
  (x1: number, y1: number, x2: number, y2: number, width: number): Shape =>
  (x, y) => {
    const [dx, dy] = [x2 - x1, y2 - y1]
    const along = Math.max(0, Math.min(1, ((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy || 1)))
    return Math.hypot(x - x1 - along * dx, y - y1 - along * dy) <= width / 2
  }
const disc = (x: number, y: number, radius: number): Shape => stroke(x, y, x, y, 2 * radius)
const box =
  (left: number, top: number, right: number, bottom: number, corner = 0): Shape =>
  (x, y) =>
    Math.hypot(
      Math.max(left + corner - x, 0, x - right + corner),
      Math.max(top + corner - y, 0, y - bottom + corner),
    ) <= corner

const mark = (foreground: string, primary: string, inset = 0): ReadonlyArray<Layer> => [
  [stroke(2 + inset, 11, 14 - inset, 11, 2), foreground],
  [disc(10.5, 6.5, 2.55), primary],
]

/** Windows uses one file for light and dark taskbars, so that version of the logo has a background. */
const windowsMark: ReadonlyArray<Layer> = [[box(0, 0, 16, 16, 3), "#161316"], ...mark("#f4f0f4", "#c8f135", 1)]

/** Badges are in the corner that the logo leaves empty. They differ in shape as well as in colour. */
const BADGE = disc(3.5, 4.5, 3.5)
const badges: Record<string, ReadonlyArray<Layer>> = {
  "no-audio": [
    [BADGE, "#f3b03c"],
    [box(1, 4, 6, 5), "#161316"],
  ],
  error: [
    [BADGE, "#e5392b"],
    [box(3, 2, 4, 5), "#ffffff"],
    [box(3, 6, 4, 7), "#ffffff"],
  ],
}

const icons = new Map<string, ReadonlyArray<Layer>>([
  ["tray-idle-Template", mark("#000000", "#000000")],
  ["tray-win-idle", windowsMark],
])
for (const [name, badge] of Object.entries(badges)) {
  icons.set(`tray-${name}-dark`, [...mark("#ffffff", "#ffffff"), ...badge])
  icons.set(`tray-${name}-light`, [...mark("#000000", "#000000"), ...badge])
  icons.set(`tray-win-${name}`, [...windowsMark, ...badge])
}

/** The blue, green, red and alpha values of a pixel, each averaged over a grid of samples. */
const pixelAt = (layers: ReadonlyArray<Layer>, column: number, row: number, scale: number): Array<number> => {
  const hits: Array<Buffer> = []
  for (let sample = 0; sample < SAMPLES ** 2; sample++) {
    const x = (column + ((sample % SAMPLES) + 0.5) / SAMPLES) / scale
    const y = (row + (Math.floor(sample / SAMPLES) + 0.5) / SAMPLES) / scale
    const color = layers.findLast(([covers]) => covers(x, y))?.[1]
    if (color) hits.push(Buffer.from(`${color.slice(1)}ff`, "hex"))
  }
  return [2, 1, 0, 3].map((channel) => Math.round(hits.reduce((sum, rgba) => sum + rgba[channel]!, 0) / SAMPLES ** 2))
}

const draw = (layers: ReadonlyArray<Layer>, scale: number): Buffer => {
  const side = SIZE * scale
  const pixels = Array.from({ length: side * side }, (_, at) =>
    pixelAt(layers, at % side, Math.floor(at / side), scale),
  )
  return nativeImage.createFromBitmap(Buffer.from(pixels.flat()), { width: side, height: side }).toPNG()
}

mkdirSync(FOLDER, { recursive: true })
for (const [name, layers] of icons) {
  writeFileSync(join(FOLDER, `${name}.png`), draw(layers, 1))
  writeFileSync(join(FOLDER, `${name}@2x.png`), draw(layers, 2))
}
