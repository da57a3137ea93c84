import { useEffect, useEffectEvent, useState } from "react"
import type * as Primitives from "./floating-primitives.ts"

export type FloatingPrimitives = typeof Primitives

const PRELOAD_DEADLINE_MS = 1000

let loaded: FloatingPrimitives | undefined
let isPreloadScheduled = false

export const loadFloatingPrimitives = async (): Promise<FloatingPrimitives> =>
  (loaded ??= await import("./floating-primitives.ts"))

/** For the parts inside a layer, which only render once the layer has its primitives. */
export const loadedFloatingPrimitives = (): FloatingPrimitives => {
  if (!loaded) throw new Error("This component must be used within the content of its menu")
  return loaded
}

/** An effect for triggers: loads the code when the browser is idle, so that the first use needs no network. */
export const preloadFloatingPrimitives = (): void => {
  if (loaded || isPreloadScheduled) return
  isPreloadScheduled = true
  const preload = () => {
    // The first use tries again, and handles a failure.
    if (navigator.onLine) loadFloatingPrimitives().catch(() => {})
  }
  if (typeof requestIdleCallback === "function") requestIdleCallback(preload, { timeout: PRELOAD_DEADLINE_MS })
  else setTimeout(preload) // Safari has no idle callback.
}

/** Undefined until the layer has first been opened and the code has loaded; from then on it stays, for the fade-out. */
export const useFloatingPrimitives = (isOpen: boolean, onLoadError: () => void): FloatingPrimitives | undefined => {
  const [primitives, setPrimitives] = useState<FloatingPrimitives>()
  if (isOpen && !primitives && loaded) setPrimitives(loaded)

  const fail = useEffectEvent(onLoadError)
  const isLoading = isOpen && !primitives
  useEffect(() => {
    if (!isLoading) return
    let isWanted = true
    loadFloatingPrimitives().then(
      (module) => isWanted && setPrimitives(module),
      () => isWanted && fail(),
    )
    return () => {
      isWanted = false
    }
  }, [isLoading])

  return primitives
}
