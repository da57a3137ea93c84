import { Schema } from "effect"
import { defaulted, nullWhenAbsent } from "../common/field-kinds.ts"

export const WindowState = Schema.Struct({
  x: Schema.Number,
  y: Schema.Number,
  width: Schema.Number,
  height: Schema.Number,
  isMaximized: Schema.Boolean,
  isFullScreen: Schema.Boolean,
})
export type WindowState = typeof WindowState.Type

/** "legacy" is vertical and can be widened; "row" has a fixed size and can hold the call panel. */
export const PillLayout = Schema.Literals(["legacy", "row"])
export type PillLayout = typeof PillLayout.Type

export const PillPosition = Schema.Struct({
  x: Schema.Finite,
  y: Schema.Finite,
  /** Null until the user has resized the pill. */
  width: nullWhenAbsent(Schema.Finite),
  panelExpanded: defaulted(Schema.Boolean, false),
  panelHeight: nullWhenAbsent(Schema.Finite),
  /** The layout that x and y belong to. Older versions didn't store it. */
  layout: Schema.optionalKey(PillLayout),
})
export type PillPosition = typeof PillPosition.Type
