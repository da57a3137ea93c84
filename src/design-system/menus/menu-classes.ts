/** The look of a menu without its behaviour: the overlay page draws its own, inside its card. */
export const MENU_PANEL_CLASSES =
  "min-w-32 rounded border border-border bg-popover p-1 text-popover-foreground shadow-menu outline-hidden"

export const MENU_ROW_CLASSES =
  "relative flex min-h-7 cursor-pointer items-center gap-2 rounded px-2 py-1.5 type-menu outline-hidden transition-colors select-none focus:bg-menu-highlight data-disabled:pointer-events-none data-disabled:opacity-45"
