import { useEffectEvent, useLayoutEffect, useRef } from "react"

/** Calls back, before the next paint, when the key changes from one value to another. Null counts as no change. */
export const useOnKeyChange = (key: string | null, callback: () => void): void => {
  const lastKey = useRef(key)
  const onChange = useEffectEvent(callback)
  useLayoutEffect(() => {
    if (key === null) return
    if (lastKey.current !== null && lastKey.current !== key) onChange()
    lastKey.current = key
  }, [key])
}
