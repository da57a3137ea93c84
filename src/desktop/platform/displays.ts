import { screen } from "electron"

export interface Point {
  readonly x: number
  readonly y: number
}

export interface Area extends Point {
  readonly width: number
  readonly height: number
}

export interface Display {
  readonly bounds: Area
  readonly workArea: Area
}

export interface DisplayProvider {
  readonly getAllDisplays: () => ReadonlyArray<Display>
  readonly getPrimaryDisplay: () => Display
}

export const displayProvider: DisplayProvider = {
  getAllDisplays: () => screen.getAllDisplays(),
  getPrimaryDisplay: () => screen.getPrimaryDisplay(),
}

export const workAreaNearest = ({ x, y }: Point): Area => screen.getDisplayNearestPoint({ x, y }).workArea

export const cursorPoint = (): Point => screen.getCursorScreenPoint()
