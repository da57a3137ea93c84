/*
 * Draws a mock video call from fixed content: a window bar with three dots, and below it a tile
 * for each of the three participants. The stage takes no props and keeps no state, so nothing has
 * to be reset when the demonstration starts over.
 */
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { LiveDot } from "#design-system/status/live-dot.tsx"
import { cn } from "#design-system/styles/cn.ts"

interface CallTileProps {
  readonly label: string
  /**
   * Only "orvo" gets the logo on the plain background; the other two look the same, with a user
   * icon on the tile colour.
   */
  readonly avatar: "buyer" | "you" | "orvo"
  readonly recording?: boolean
  readonly muted?: boolean
  /**
   * Places the tile in the stage's grid of four columns. Each tile spans two, so two fill the
   * upper row, and col-start-2 centres the third below them on columns 2 and 3.
   */
  readonly className?: string
}

const CallTile = ({ avatar, className, label, muted = false, recording = false }: CallTileProps) => (
  <div
    className={cn(
      "relative grid min-h-0 place-items-center rounded-large border border-platform-tile-border",
      avatar === "orvo" ? "bg-background" : "bg-platform-tile",
      className,
    )}
  >
    {avatar === "orvo" ? (
      <OrvoLogo className="size-16 md:size-20" />
    ) : (
      <Icon icon="ph:user-circle-light" className="size-12 text-muted-foreground md:size-16" />
    )}
    <span className="absolute bottom-2 left-2 flex items-center gap-1.5 rounded bg-platform-label-overlay px-2 py-1 type-micro text-[#f4f0f4]">
      {recording && <LiveDot halo={false} />}
      {muted && <Icon icon="ph:microphone-slash" width={12} />}
      {label}
    </span>
  </div>
)

/** A call as its other participants see it. */
export const CallStage = () => (
  <div className="flex min-h-0 flex-1 flex-col bg-platform-window p-3 pt-0">
    <div aria-hidden className="flex h-9 shrink-0 items-center gap-2 px-1">
      <span className="size-3 rounded-full bg-platform-control-close" />
      <span className="size-3 rounded-full bg-platform-control-minimize" />
      <span className="size-3 rounded-full bg-platform-control-maximize" />
    </div>
    <div className="grid min-h-0 flex-1 grid-cols-4 grid-rows-2 gap-3">
      <CallTile label="Your buyer" avatar="buyer" muted className="col-span-2" />
      <CallTile label="You" avatar="you" muted className="col-span-2" />
      <CallTile label="Orvo - Recording" avatar="orvo" recording className="col-span-2 col-start-2" />
    </div>
  </div>
)
