import { memo } from "react"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import type { DetailSurfaceProps } from "./detail-surface.tsx"
import type { ThreadRailProps } from "./thread-rail.tsx"

const DetailSurface = dialogOnDemand(async () => (await import("./detail-surface.tsx")).DetailSurface)
const ThreadRail = dialogOnDemand(async () => (await import("./thread-rail.tsx")).ThreadRail)

type PartProps = Omit<DetailSurfaceProps & ThreadRailProps, "onOpenChange" | "open">

export interface SideSurfacesProps extends PartProps {
  readonly isRailOpen: boolean
  readonly closeRail: () => void
}

/** The rail, or the panel that is open in its place. It must be the last child of a positioned row. */
export const SideSurfaces = memo(function SideSurfaces({ closeRail, isRailOpen, ...props }: SideSurfacesProps) {
  const isDetailOpen = props.shownArtifactId !== null || props.shownEntry !== null
  return (
    <>
      <DetailSurface {...props} open={isDetailOpen} onOpenChange={props.closeDetail} />
      <ThreadRail {...props} open={isRailOpen} onOpenChange={closeRail} />
    </>
  )
})
