/** A menu item is gone by the time its dialog closes, so the menu's trigger counts as the opener. */
export const openerOf = (focused: Element | null): Element | null => {
  const triggerId = focused?.closest("[role=menu]")?.getAttribute("aria-labelledby")
  return triggerId ? openerOf(document.getElementById(triggerId)) : focused
}
