import { useEffect, useLayoutEffect, useState } from "react"
import { canFetchCode } from "#web/base/code-on-demand.tsx"
import { isDictationSupported } from "./dictation-support.ts"
import type { DictationClient } from "./stream/dictation-client.ts"
import type { DictationEnd, DictationStreamSession } from "./stream/dictation-stream-session.ts"

export type DictationStatus = "idle" | "starting" | "listening" | "stopping"
export type DictationLastEnd = "finished" | "cancelled" | null

interface DictationState {
  readonly status: DictationStatus
  readonly lastEnd: DictationLastEnd
}

interface DictationCallbacks {
  readonly onStart: () => void
  readonly onTranscript: (committed: string, interim: string) => void
  readonly onEnd: (end: DictationEnd) => void
}

/** It has no session while the dictation's code is still loading. */
interface Run {
  session?: DictationStreamSession
}

const makeRuns = (setState: (state: DictationState) => void) => {
  let callbacks: DictationCallbacks
  let client: DictationClient | undefined
  let current: Run | null = null

  const loadClient = async (): Promise<DictationClient> => {
    if (client) return client
    if (!canFetchCode()) throw new Error("The network is down")
    const { makeDictationClient } = await import("./stream/dictation-client.ts")
    return (client ??= makeDictationClient())
  }

  const end = (run: Run, report: DictationEnd) => {
    if (current !== run) return
    current = null
    setState({ status: "idle", lastEnd: "finished" })
    callbacks.onEnd(report)
  }

  const begin = (run: Run, { start }: DictationClient) => {
    if (current !== run) return
    run.session = start({
      onListening: () => setState({ status: "listening", lastEnd: null }),
      onStopping: () => setState({ status: "stopping", lastEnd: null }),
      onTranscript: (committed, interim) => callbacks.onTranscript(committed, interim),
      onEnd: (report) => end(run, report),
    })
  }

  return {
    setCallbacks: (latest: DictationCallbacks): void => void (callbacks = latest),
    start: (): void => {
      if (current) return
      const run: Run = (current = {})
      setState({ status: "starting", lastEnd: null })
      callbacks.onStart()
      loadClient().then(
        (loaded) => begin(run, loaded),
        () => end(run, { transcript: "", failure: "unavailable" }),
      )
    },
    stop: (): void => {
      if (current?.session) current.session.stop()
      else if (current) end(current, { transcript: "", failure: null })
    },
    cancel: (): void => {
      if (!current) return
      current.session?.cancel()
      current = null
      setState({ status: "idle", lastEnd: "cancelled" })
    },
    abandon: (): void => {
      current?.session?.abandon()
      current = null
    },
    prefetch: (): void => {
      loadClient().then(
        (loaded) => !current && loaded.prefetch(),
        () => {}, // The start tries again, and reports its failure.
      )
    },
    readLevel: (): number => current?.session?.readLevel() ?? 0,
  }
}

/** The dictations of one composer, one at a time. Their code loads on first use. The functions keep their identity. */
export const useDictation = (callbacks: DictationCallbacks) => {
  const [state, setState] = useState<DictationState>({ status: "idle", lastEnd: null })
  const [{ abandon, setCallbacks, ...operations }] = useState(() => makeRuns(setState))
  const [isSupported] = useState(isDictationSupported)
  useLayoutEffect(() => setCallbacks(callbacks))
  useEffect(() => abandon, [abandon])
  return { ...state, ...operations, isSupported }
}
