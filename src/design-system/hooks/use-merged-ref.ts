import { type Ref, type RefCallback, useCallback } from "react"

/** Sets both the component's own ref and the one given by its caller. */
export const useMergedRef = <T>(ownRef: Ref<T>, callerRef: Ref<T> | undefined): RefCallback<T> =>
  useCallback(
    (element: T | null) => {
      const releases = [attach(ownRef, element), attach(callerRef, element)]
      return () => releases.forEach((release) => release())
    },
    [ownRef, callerRef],
  )

const attach = <T>(ref: Ref<T> | undefined, element: T | null): (() => void) => {
  if (typeof ref === "function") {
    const release = ref(element)
    return typeof release === "function" ? release : () => void ref(null)
  }
  if (ref) ref.current = element
  return () => {
    if (ref) ref.current = null
  }
}
