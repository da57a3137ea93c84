import { useCallback, useEffect, useRef } from "react"

/** For the answer to a request that outlives its view, and must then neither navigate nor announce anything. */
export const useIsMounted = (): (() => boolean) => {
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => void (isMounted.current = false)
  }, [])
  return useCallback(() => isMounted.current, [])
}
