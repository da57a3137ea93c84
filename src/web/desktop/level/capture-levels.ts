import { Atom } from "effect/reactivity"
import { useEffect, useState } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { CaptureLevelPayload } from "#contract/capture/recording-control.ts"
import { subscribeTranscriptStream, type TranscriptStreamEntry } from "#web/api/calls/call-streams.ts"
import { sharedStream, useStream } from "#web/api/hooks/shared-stream.ts"
import type { DesktopBridgeClient } from "#web/base/desktop-bridge-client.ts"
import { useBridgePush, useDesktopBridge } from "../bridge/bridge-hooks.ts"

const ACTIVITY_BASE_LEVEL = 0.5
const ACTIVITY_LEVEL_STEPS = 10
/** Older entries are the stream's replay. */
const ACTIVITY_MAX_AGE_MS = 4000
const ACTIVITY_DECAY_MS = 1500

export type CaptureLevelSource =
  | { readonly kind: "desktop" }
  | { readonly kind: "activity"; readonly sessionId: string }
  | { readonly kind: "none" }

/** The audio level of this computer's recording. Undefined until the first arrives, and always in a browser. */
export const useDesktopCaptureLevel = (override?: DesktopBridgeClient): number | undefined => {
  const [level, setLevel] = useState<number>()
  useBridgePush(useDesktopBridge(override), IpcChannel.CaptureLevelChanged, CaptureLevelPayload, (pushed) =>
    setLevel(pushed.level),
  )
  return level
}

/** Varies with the text, because the meter treats an unchanging level as silence. */
export const activityLevelOf = ({ text }: Pick<TranscriptStreamEntry, "text">): number =>
  ACTIVITY_BASE_LEVEL + ((text.length % ACTIVITY_LEVEL_STEPS) / ACTIVITY_LEVEL_STEPS) * (1 - ACTIVITY_BASE_LEVEL)

const transcriptEntriesOf = Atom.family((sessionId: string) =>
  sharedStream<TranscriptStreamEntry>({
    connect: ({ onEvent, ...callbacks }) => subscribeTranscriptStream(sessionId, { ...callbacks, onEntry: onEvent }),
    // Not null, which would keep the connection while the page is hidden, also where connections are few.
    retry: { firstMs: 0, maxMs: 0, shouldRetry: () => false },
  }),
)

/** No audio of a bot's call reaches the page, so its transcript's arrival stands in for a level. 0 when idle. */
export const useTranscriptActivityLevel = (sessionId: string | null): number => {
  const [heard, setHeard] = useState<{ readonly sessionId: string | null; readonly level: number } | null>(null)
  useStream(sessionId === null ? null : transcriptEntriesOf(sessionId), {
    onEvent: (entry) => {
      const isFresh = Date.now() - Date.parse(entry.timestamp) <= ACTIVITY_MAX_AGE_MS
      if (isFresh) setHeard({ sessionId, level: activityLevelOf(entry) })
    },
  })
  useEffect(() => {
    if (!heard) return
    const timer = setTimeout(() => setHeard(null), ACTIVITY_DECAY_MS)
    return () => clearTimeout(timer)
  }, [heard])
  return heard?.sessionId === sessionId ? heard.level : 0
}
