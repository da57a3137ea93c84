import { useCallback, useEffect, useRef } from "react"

/** For the response to a request that outlives its view: it must then neither navigate nor show a toast. */
export const useIsMounted = (): (() => boolean) => {
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => void (isMounted.current = false)
  }, [])
  return useCallback(() => isMounted.current, [])
}
