import { Effect, Option } from "effect"
import { PILL_MIN_WIDTH, presentationForWidth, REDESIGNED_PILL_ROW_HEIGHT } from "#contract/overlay/overlay-measures.ts"
import type { PillPosition } from "#contract/shell/window-geometry.ts"
import { rightOf } from "../../common/areas.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { Cancel, Schedule } from "../../common/timers.ts"
import type { Area, Display, DisplayProvider } from "../../platform/displays.ts"
import type { OverlayWindowHandle } from "../../platform/overlay-window.ts"
import type { PillPositionStore } from "../../shell/storage/file-stores.ts"
import { displayForBounds } from "./overlay-geometry.ts"
import {
  legacyPersistedWidth,
  type PillLayout,
  pillWidthOrDefault,
  REDESIGNED_PILL_WIDTH,
  type ResizeEdge,
  resizeEdgeForBounds,
  resolvePillBounds,
} from "./pill-geometry.ts"

const PILL_DRAG_PERSIST_DEBOUNCE_MS = 400

export interface PillPlacementDeps {
  readonly displays: DisplayProvider
  readonly margin: number
  readonly pillPositionStore: PillPositionStore
  readonly onWidthCommitted?: (width: number, crossedThreshold: boolean) => void
  readonly onPillEdgeChanged?: (edge: ResizeEdge) => void
  readonly scheduleTimeout: Schedule
  readonly runFork: RunFork
}

/** The pill's state that outlives its window. The window, its gestures and its panel share this record. */
interface PillShape {
  layout: PillLayout
  /** The pill's own rectangle, without the panel. */
  lastBounds: Area | null
  /** The width that the user chose for the vertical pill. It is kept while the pill has the row layout. */
  chosenWidth: number | null
  /** The width and edge in effect. They change only after a gesture has ended, so that nothing jumps during it. */
  committedWidth: number
  committedEdge: ResizeEdge
  /** Whether the panel is open or should be reopened. */
  panelExpanded: boolean
  rememberedPanelHeight: number | null
  /** The panel's height after fitting it to the work area. */
  appliedPanelHeight: number | null
}

/** Manages the pill's position and size, and stores them. */
export const makePillPlacement = (deps: PillPlacementDeps, liveWindow: () => OverlayWindowHandle | null) => {
  const shape: PillShape = {
    layout: "legacy",
    lastBounds: null,
    chosenWidth: null,
    committedWidth: PILL_MIN_WIDTH,
    committedEdge: "left",
    panelExpanded: false,
    rememberedPanelHeight: null,
    appliedPanelHeight: null,
  }
  let pendingWrite: { readonly position: PillPosition; readonly cancel: Cancel } | null = null

  const displays = (): ReadonlyArray<Display> => {
    const all = deps.displays.getAllDisplays()
    return all.length > 0 ? all : [deps.displays.getPrimaryDisplay()]
  }
  const displayOf = (bounds: Area): Display => displayForBounds(displays(), bounds)
  const edgeOf = (bounds: Area): ResizeEdge => resizeEdgeForBounds(bounds, displayOf(bounds))

  const boundsFor = (persisted: PillPosition | null, layout: PillLayout): Area =>
    resolvePillBounds({
      persisted,
      layout,
      displays: displays(),
      primary: deps.displays.getPrimaryDisplay(),
      margin: deps.margin,
    })
  const lastBounds = (): Area => shape.lastBounds ?? boundsFor(null, "legacy")
  const currentResizeEdge = (): ResizeEdge => edgeOf(lastBounds())

  /** The x position of a window after its width has changed: the side opposite the resize edge stays in place. */
  const anchoredX = (window: Area, width: number): number =>
    shape.committedEdge === "left" ? rightOf(window) - width : window.x

  /** The pill's own rectangle within a window that the panel may have widened. */
  const collapsedPlacement = (window: Area): Area =>
    shape.layout === "legacy" || window.width <= REDESIGNED_PILL_WIDTH
      ? window
      : {
          x: anchoredX(window, REDESIGNED_PILL_WIDTH),
          y: window.y,
          width: REDESIGNED_PILL_WIDTH,
          height: REDESIGNED_PILL_ROW_HEIGHT,
        }

  /** Returns whether the edge changed. */
  const commitEdge = (): boolean => {
    const edge = currentResizeEdge()
    const changed = edge !== shape.committedEdge
    shape.committedEdge = edge
    return changed
  }

  /** Returns the pill's new rectangle if a change of edge has moved it to the other end of a wide window. */
  const adoptPlacement = (window: Area): Area | null => {
    const before = collapsedPlacement(window)
    shape.lastBounds = before
    if (!commitEdge()) return null
    const after = collapsedPlacement(window)
    shape.lastBounds = after
    deps.onPillEdgeChanged?.(shape.committedEdge)
    return after.x === before.x ? null : after
  }

  const positionAt = ({ x, y }: Area): PillPosition => ({
    x,
    y,
    width: shape.chosenWidth,
    panelExpanded: shape.panelExpanded,
    panelHeight: shape.rememberedPanelHeight,
  })

  const persistNow = (position: PillPosition): void =>
    void deps.runFork(
      Effect.catch(deps.pillPositionStore.write(position), (error) =>
        Effect.logWarning("Pill position persist failed").pipe(Effect.annotateLogs({ error })),
      ),
    )

  /** Returns the position that was still to be written. */
  const cancelPendingWrite = (): PillPosition | null => {
    const pending = pendingWrite
    pendingWrite = null
    pending?.cancel()
    return pending?.position ?? null
  }

  const reportSettledGesture = (position: PillPosition): void => {
    const width = pillWidthOrDefault(position.width)
    if (width !== shape.committedWidth) {
      const crossed = presentationForWidth(width) !== presentationForWidth(shape.committedWidth)
      shape.committedWidth = width
      deps.onWidthCommitted?.(width, crossed)
    }
    const window = liveWindow()
    if (window === null) {
      if (commitEdge()) deps.onPillEdgeChanged?.(shape.committedEdge)
      return
    }
    const moved = adoptPlacement(window.getBounds())
    if (moved) persistNow({ ...position, x: moved.x, y: moved.y })
  }

  return {
    shape,
    displays,
    displayOf,
    boundsFor,
    currentResizeEdge,
    anchoredX,
    collapsedPlacement,
    adoptPlacement,

    /** The position of a pending write is newer than the file's. */
    readPosition: Effect.suspend(() =>
      pendingWrite ? Effect.succeed(pendingWrite.position) : Effect.map(deps.pillPositionStore.read, Option.getOrNull),
    ),

    /** Resets the state for a new window that was created at `bounds` from the stored position. */
    commitNewWindow: (layout: PillLayout, bounds: Area, stored: PillPosition | null): void => {
      const storedWidth = stored?.width ?? null
      shape.layout = layout
      shape.lastBounds = bounds
      shape.chosenWidth = layout === "row" ? storedWidth : legacyPersistedWidth(storedWidth)
      shape.committedWidth = pillWidthOrDefault(shape.chosenWidth)
      shape.committedEdge = edgeOf(bounds)
      shape.panelExpanded = layout === "row" && (stored?.panelExpanded ?? false)
      shape.rememberedPanelHeight = stored?.panelHeight ?? null
      if (stored?.panelExpanded && layout === "legacy") {
        persistNow({ ...stored, width: shape.chosenWidth, panelExpanded: false })
      }
    },

    /** Debounces the writes: a gesture sends many messages, and only its last position needs to be stored. */
    schedulePersist: (window: Area): void => {
      cancelPendingWrite()
      const position = positionAt(collapsedPlacement(window))
      const cancel = deps.scheduleTimeout(() => {
        pendingWrite = null
        persistNow(position)
        reportSettledGesture(position)
      }, PILL_DRAG_PERSIST_DEBOUNCE_MS)
      pendingWrite = { position, cancel }
    },

    persistPanelState: (): void => {
      cancelPendingWrite()
      persistNow(positionAt(lastBounds()))
    },

    flush: (): void => {
      const position = cancelPendingWrite()
      if (position) persistNow(position)
    },
  }
}

export type PillPlacement = ReturnType<typeof makePillPlacement>
