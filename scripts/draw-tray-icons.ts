import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { box, disc, encodeIco, encodePng, type Layer, rasterize } from "./icon-drawing.ts"
import { SMALL_SIZE, smallMark, smallWindowsMark, toPixel } from "./small-mark.ts"

/** `node scripts/draw-tray-icons.ts` regenerates the files in src/desktop/assets. */
const FOLDER = join(import.meta.dirname, "../src/desktop/assets")

/** A tray icon on Windows at 100, 125, 150, 200, 250 and 300 percent. */
const WINDOWS_SIDES = [16, 20, 24, 32, 40, 48]

/** The layers of a picture with this side in pixels. */
type Drawing = (side: number) => ReadonlyArray<Layer>

/** Badges are in the corner that the logo leaves empty. They differ in shape as well as in colour. */
const BADGE = disc(3.5, 4.5, 3.5)
const bar = (side: number, ...edges: readonly [number, number, number, number]) => {
  const [left, top, right, bottom] = edges.map((edge) => toPixel(side, edge)) as [number, number, number, number]
  return box(left, top, right, bottom)
}
const badges: Record<string, Drawing> = {
  "no-audio": (side) => [
    [BADGE, "#f3b03c"],
    [bar(side, 1, 4, 6, 5), "#161316"],
  ],
  error: (side) => [
    [BADGE, "#e5392b"],
    [bar(side, 3, 2, 4, 5), "#ffffff"],
    [bar(side, 3, 6, 4, 7), "#ffffff"],
  ],
}

const draw = (drawing: Drawing, side: number): Buffer => rasterize(drawing(side), SMALL_SIZE, side, 16)
const save = (name: string, data: Buffer): void => writeFileSync(join(FOLDER, name), data)

/** Electron finds the picture for high resolutions by the "@2x" in its name. */
const savePngs = (name: string, drawing: Drawing): void => {
  save(`${name}.png`, encodePng(draw(drawing, 16)))
  save(`${name}@2x.png`, encodePng(draw(drawing, 32)))
}
const saveIco = (name: string, drawing: Drawing): void =>
  save(`${name}.ico`, encodeIco(WINDOWS_SIDES.map((side) => draw(drawing, side))))

mkdirSync(FOLDER, { recursive: true })
savePngs("tray-idle-Template", (side) => smallMark(side, "#000000", "#000000"))
saveIco("tray-win-idle", smallWindowsMark)
for (const [name, badge] of Object.entries(badges)) {
  savePngs(`tray-${name}-dark`, (side) => [...smallMark(side, "#ffffff", "#ffffff"), ...badge(side)])
  savePngs(`tray-${name}-light`, (side) => [...smallMark(side, "#000000", "#000000"), ...badge(side)])
  saveIco(`tray-win-${name}`, (side) => [...smallWindowsMark(side), ...badge(side)])
}
