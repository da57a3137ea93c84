import { type ParsedLocation, useRouter } from "@tanstack/react-router"
import { useEffect } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"

/** A message or a document may begin with a heading of its own. */
const PAGE_HEADING = "h1:not([data-slot=markdown] *)"

/** What survives of a control when its page is rendered anew. */
interface ControlPlace {
  readonly name: string | undefined
  /** Among the controls of that name: two calls may have the same title. */
  readonly index: number
}

interface LostFocus {
  /** The control that led away from the page, if this is a return to it. */
  readonly control: ControlPlace | undefined
  /** Whether the removed element had a focus ring. The browser would give its heir one even after a click. */
  readonly focusVisible: boolean
}

const entryOf = ({ state }: ParsedLocation): string | undefined => state.__TSR_key

/** A row begins with its name. What follows, such as its age, may have changed when the user comes back. */
const nameOf = (control: Element): string | undefined =>
  control.getAttribute("aria-label") ??
  document.createTreeWalker(control, NodeFilter.SHOW_TEXT).nextNode()?.nodeValue ??
  undefined

const controlsNamed = (name: string | undefined): Array<HTMLElement> =>
  name ? [...document.querySelectorAll<HTMLElement>("main :is(a, button)")].filter((each) => nameOf(each) === name) : []

const placeOf = (control: Element): ControlPlace => {
  const name = nameOf(control)
  return { name, index: controlsNamed(name).findIndex((each) => each === control) }
}

/**
 * Titles the document after the page's `h1`, or after its `data-page-title` if its text is a greeting. If a navigation
 * has removed the focused element, the heading gets the focus, and on Back the control that led away.
 */
export const PageHeading = (): null => {
  const router = useRouter()
  useEffect(() => {
    /** The controls that led away, by history entry. */
    const controls = new Map<string | undefined, ControlPlace>()
    let focusVisible = false
    let heading: HTMLElement | null = null
    let title = ""
    /** Until the user does something. */
    let lost: LostFocus | null = null
    let lastFocused: Element | null = null

    const setTitle = () => {
      const name = heading && (heading.dataset["pageTitle"] ?? heading.textContent)
      const next = name ? `${name} – ${PRODUCT_NAME}` : PRODUCT_NAME
      if (next !== title) document.title = title = next
    }
    const giveFocus = () => {
      if (!lost || !heading || !document.activeElement?.matches("body, main, h1")) return
      if (heading.closest("[aria-hidden=true]")) return // It is behind a dialog.
      // A new thread's composer is disabled until its reply has ended, and then takes the focus back.
      if (lastFocused?.isConnected && lastFocused.matches(":disabled")) return
      heading.tabIndex = -1
      const heir = (lost.control && controlsNamed(lost.control.name)[lost.control.index]) ?? heading
      heir.focus({ preventScroll: true, focusVisible: lost.focusVisible })
    }
    /** Runs at each change of the page: the data may bring the heading or the list, or replace them. */
    const follow = () => {
      if (!heading?.isConnected) heading = document.querySelector(PAGE_HEADING)
      setTitle()
      giveFocus()
    }
    const observer = new MutationObserver(follow)
    observer.observe(document.body, {
      attributeFilter: ["data-page-title"],
      characterData: true,
      childList: true,
      subtree: true,
    })
    follow()

    const inputs = new AbortController()
    for (const input of ["keydown", "pointerdown"]) {
      addEventListener(input, () => void (lost = null), { capture: true, signal: inputs.signal })
    }
    addEventListener("focusin", () => void (lastFocused = document.activeElement), { signal: inputs.signal })
    const unsubscribes = [
      router.subscribe("onBeforeLoad", ({ fromLocation, pathChanged }) => {
        const { activeElement } = document
        if (!pathChanged || !fromLocation || !activeElement) return
        focusVisible = activeElement.matches(":focus-visible")
        if (activeElement.closest("main")) controls.set(entryOf(fromLocation), placeOf(activeElement))
      }),
      router.subscribe("onRendered", ({ fromLocation, pathChanged, toLocation }) => {
        if (!pathChanged || !fromLocation) return
        lost = { control: controls.get(entryOf(toLocation)), focusVisible }
        follow()
      }),
    ]
    return () => {
      document.title = PRODUCT_NAME // The next user must not see whose thread was open.
      observer.disconnect()
      inputs.abort()
      for (const unsubscribe of unsubscribes) unsubscribe()
    }
  }, [router])
  return null
}
