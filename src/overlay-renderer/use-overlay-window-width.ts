import { useLayoutEffect, useState } from "react"
import { PILL_MIN_WIDTH } from "#contract/overlay/overlay-measures.ts"

export const useOverlayWindowWidth = (): number => {
  const [width, setWidth] = useState(PILL_MIN_WIDTH)
  useLayoutEffect(() => {
    const read = () => setWidth(window.innerWidth)
    read()
    window.addEventListener("resize", read)
    return () => window.removeEventListener("resize", read)
  }, [])
  return width
}
