import { useLayoutEffect, useRef } from "react"
import { openerOf } from "../dialogs/opener-of.ts"

/**
 * The ref of a panel. If the panel closes while it contains the focus, the focus returns to the element that had it
 * before.
 */
export const useFocusReturn = <Panel extends HTMLElement>(open: boolean) => {
  const panel = useRef<Panel>(null)
  const opener = useRef<Element>(null)
  useLayoutEffect(() => {
    if (open) opener.current = openerOf(document.activeElement)
    else if (panel.current?.contains(document.activeElement) && opener.current instanceof HTMLElement)
      opener.current.focus()
  }, [open])
  return panel
}
