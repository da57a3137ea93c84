import { useEffect, useEffectEvent, useState } from "react"
import { useArtifact } from "#web/library/artifacts/use-artifact.ts"

export interface ArtifactReference {
  readonly id: string
  readonly kind?: string | undefined
  readonly sourceType?: string | undefined
}

export interface ArtifactOpenerOptions {
  readonly threadId: string
  readonly onOpenArtifact: (artifactId: string) => void
  readonly onOpenCallTranscript: (botSessionId: string, artifactId: string) => void
  /** Whether the screen can show that call. */
  readonly canBindSession: (botSessionId: string) => boolean
  /** False while the screen knows too little to answer `canBindSession`. */
  readonly isBindReady?: boolean | undefined
}

const isCallTranscript = (kind: string, sourceType: string) => kind === "transcript" && sourceType === "call"

/** Opens a call's transcript in the call companion, and every other artifact in the artifact panel. */
export const useArtifactOpener = (options: ArtifactOpenerOptions) => {
  const { canBindSession, isBindReady = true, onOpenArtifact, onOpenCallTranscript, threadId } = options
  const [resolving, setResolving] = useState<{ readonly id: string; readonly threadId: string } | null>(null)
  if (resolving && resolving.threadId !== threadId) setResolving(null)

  const { data: artifact, loading } = useArtifact(resolving?.id ?? null)
  const sessionId = artifact && isCallTranscript(artifact.kind, artifact.sourceRef.type) ? artifact.sourceRef.ref : null
  const decidedId = loading || (sessionId !== null && !isBindReady) ? undefined : resolving?.id

  const open = useEffectEvent((id: string) => {
    setResolving(null)
    if (sessionId !== null && canBindSession(sessionId)) onOpenCallTranscript(sessionId, id)
    else onOpenArtifact(id)
  })
  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- the read has settled, and is acted on once
    if (decidedId !== undefined) open(decidedId)
  }, [decidedId])

  const openArtifact = ({ id, kind, sourceType }: ArtifactReference): void => {
    const needsRead = !kind || !sourceType || isCallTranscript(kind, sourceType)
    // The latest click wins: an earlier one that is still being read must not replace it afterwards.
    setResolving(needsRead ? { id, threadId } : null)
    if (!needsRead) onOpenArtifact(id)
  }
  return { openArtifact, resolvingArtifactId: resolving?.id }
}
