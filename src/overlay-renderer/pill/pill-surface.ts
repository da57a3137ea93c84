/** The ground of both layouts. */
export const PILL_SURFACE = "rounded-br-24 border bg-background shadow-dock select-none"
