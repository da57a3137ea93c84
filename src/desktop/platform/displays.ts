import { screen } from "electron"

export interface Area {
  readonly x: number
  readonly y: number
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
