import { type RefObject, useCallback, useEffect, useRef } from "react"

interface RemovedRow {
  readonly threadId: string
  readonly list: Element
  readonly index: number
  /** No ring appears on another row for somebody who works by mouse. */
  readonly focusVisible: boolean
}

const indexOfRow = (list: Element, threadId: string): number =>
  [...list.children].findIndex((row) => row.getAttribute("data-thread-row-id") === threadId)

export const focusFallbackTarget = (
  { current: container }: RefObject<HTMLElement | null>,
  options?: FocusOptions,
): void => {
  const target =
    container?.querySelector<HTMLElement>("textarea:enabled") ??
    container?.querySelector<HTMLElement>("input:enabled:not([type=hidden], [type=file]), button:enabled") ??
    (container?.matches("button, a[href], textarea, input, [tabindex]") ? container : null)
  target?.focus(options)
}

const controlInPlaceOf = ({ list, index }: RemovedRow): HTMLElement | null | undefined =>
  list.isConnected ? (list.children[index] ?? list.children[index - 1])?.querySelector("button, a[href]") : null

const useIsLastInputKey = (): RefObject<boolean> => {
  const isKey = useRef(false)
  useEffect(() => {
    const listening = new AbortController()
    for (const type of ["keydown", "pointerdown"]) {
      window.addEventListener(type, () => (isKey.current = type === "keydown"), {
        capture: true,
        signal: listening.signal,
      })
    }
    return () => listening.abort()
  }, [])
  return isKey
}

/**
 * A row that is deleted takes the focus with it, and the keyboard would start again at the top of the page. Call the
 * result before deleting; the rows carry `data-thread-row-id`, and the caller renders again when one goes.
 */
export const useFocusAfterRowRemoval = (fallbackRef: RefObject<HTMLElement | null>) => {
  const removed = useRef<RemovedRow>(null)
  const isLastInputKey = useIsLastInputKey()

  useEffect(() => {
    const row = removed.current
    if (!row || (row.list.isConnected && indexOfRow(row.list, row.threadId) >= 0)) return
    removed.current = null
    if (document.activeElement && document.activeElement !== document.body) return
    const { focusVisible } = row
    const neighbour = controlInPlaceOf(row)
    if (neighbour) neighbour.focus({ focusVisible })
    else focusFallbackTarget(fallbackRef, { focusVisible })
  })

  return useCallback(
    (list: Element | null, threadId: string): void => {
      const index = list ? indexOfRow(list, threadId) : -1
      if (list && index >= 0) removed.current = { threadId, list, index, focusVisible: isLastInputKey.current }
    },
    [isLastInputKey],
  )
}
