import { optionalOnDemand } from "#web/base/code-on-demand.tsx"

export const DropOverlayOnDemand = optionalOnDemand(async () => (await import("./drop-overlay.tsx")).DropOverlay)
