export const CARD_SURFACE = "rounded border border-border bg-card"

/** The entrance animation of a card. */
export const CARD_ENTRANCE =
  "transition-[opacity,translate,scale] duration-400 ease-out starting:translate-y-5 starting:scale-95 starting:opacity-0"

export const CARD_HEADER = "flex items-center gap-3 px-4 py-3"
