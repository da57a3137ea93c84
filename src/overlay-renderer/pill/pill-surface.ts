/**
 * The ground of both layouts. The window is exactly as large as the pill, so of a shadow only square smudges would show
 * in its corners; a stronger outline sets the pill off instead.
 */
export const PILL_SURFACE = "rounded-br-24 border border-border-strong bg-background select-none"
