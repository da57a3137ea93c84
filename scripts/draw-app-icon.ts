import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { box, disc, encodeIcns, encodeIco, type Layer, type Paint, rasterize, rgbOf, stroke } from "./icon-drawing.ts"
import { SMALL_SIZE, smallWindowsMark } from "./small-mark.ts"

/** `node scripts/draw-app-icon.ts` regenerates the app's icon for macOS and Windows. */
const SIZE = 1024

/** Darker towards the bottom. */
const shade = (from: string, to: string, top: number, bottom: number): Paint => {
  const [first, last] = [rgbOf(from), rgbOf(to)]
  const between = (channel: 0 | 1 | 2, part: number) => first[channel] + (last[channel] - first[channel]) * part
  return (_x, y) => {
    const part = Math.max(0, Math.min(1, (y - top) / (bottom - top)))
    return [between(0, part), between(1, part), between(2, part)]
  }
}

/** A plate whose lighter edge sets it off from a dark Dock or taskbar. */
const plate = (margin: number, corner: number, roundness: number, edge: number): ReadonlyArray<Layer> => {
  const [near, far] = [margin, SIZE - margin]
  const shape = (inset: number) => box(near + inset, near + inset, far - inset, far - inset, corner - inset, roundness)
  return [
    [shape(0), shade("#6a646b", "#2f2b30", near, far)],
    [shape(edge), shade("#322e33", "#161316", near, far)],
  ]
}

/** The logo with the coordinates of `OrvoLogo`, in the middle. */
const mark = (scale: number): ReadonlyArray<Layer> => {
  const at = (x: number, y: number) => [SIZE / 2 + (x - 12) * scale, SIZE / 2 + (y - 13.2) * scale] as const
  return [
    [stroke(...at(3, 18), ...at(21, 18), 2.6 * scale), "#f4f0f4"],
    [disc(...at(16, 10.9), 3.8 * scale), "#c8f135"],
  ]
}

/** The grid of macOS: a plate of 824 px on 1024, so that all icons of the Dock have one size. */
const macPlate = plate(100, 236, 2.645, 5)
const macIcon = [...macPlate, ...mark(26)]
/** For 32 and 64 px: a larger logo, whose bar fills whole pixels. */
const smallMacIcon: ReadonlyArray<Layer> = [
  ...macPlate,
  [stroke(272, 624, 752, 624, 96), "#f4f0f4"],
  [disc(620, 440, 116), "#c8f135"],
]
const windowsIcon = [...plate(24, 190, 2, 6), ...mark(31)]

const draw = (layers: ReadonlyArray<Layer>, side: number) => rasterize(layers, SIZE, side, side > 256 ? 4 : 8)
const drawSmall = (side: number) => rasterize(smallWindowsMark(side), SMALL_SIZE, side, 16)
const save = (name: string, data: Buffer) => writeFileSync(join(import.meta.dirname, name), data)

const windowsPictures = [
  ...[16, 20, 24, 32, 40, 48].map(drawSmall),
  ...[64, 128, 256].map((side) => draw(windowsIcon, side)),
]
save("app-icon.ico", encodeIco(windowsPictures))
const macPicture = (side: number) => draw(side < 128 ? smallMacIcon : macIcon, side)
save("app-icon.icns", encodeIcns(macPicture))
