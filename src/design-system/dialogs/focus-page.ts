import type { CloseAutoFocus } from "./dialog.tsx"

/**
 * For a dialog that leads to another page, or to the same one shown anew: the control that opened it is gone when it
 * closes.
 */
export const focusPage: CloseAutoFocus = (event, opener) => {
  if (opener) return
  event.preventDefault()
  const page = document.querySelector("main")
  // The composer takes the focus on every page that has one.
  page?.querySelector<HTMLElement>("[data-layout] textarea")?.focus()
  if (!page || document.activeElement !== document.body) return
  // The attribute is removed on blur, or every click on the page's background would focus the page.
  page.tabIndex = -1
  page.focus({ preventScroll: true })
  page.addEventListener("blur", () => page.removeAttribute("tabindex"), { once: true })
}
