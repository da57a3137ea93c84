import { useEffect, useEffectEvent, useRef } from "react"

interface Options {
  readonly artifactId: string | null
  readonly canvasOpen: boolean
  readonly closeCanvas: () => void
  /** It is known which artifacts are library entries. */
  readonly isReady: boolean
  readonly open: (artifactId: string) => void
}

/** Opens the artifact that the URL names, once. */
export const useArtifactFromUrl = ({ artifactId, canvasOpen, isReady, ...actions }: Options): void => {
  const handledId = useRef<string>(null)
  const closeCanvas = useEffectEvent(actions.closeCanvas)
  const open = useEffectEvent(actions.open)
  useEffect(() => {
    if (artifactId !== null && artifactId !== handledId.current) {
      // Opening the artifact under an open canvas would close it again.
      if (canvasOpen) return closeCanvas()
      if (!isReady) return
      open(artifactId)
    }
    handledId.current = artifactId
  }, [artifactId, canvasOpen, isReady])
}
