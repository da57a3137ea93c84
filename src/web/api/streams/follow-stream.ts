import { Cause, Effect, Exit, Stream } from "effect"
import { SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { failureText } from "../client/failures.ts"
import { areConnectionsFew, onConnectionsChange } from "./few-connections.ts"
import { withSilenceLimit } from "./sse-body.ts"
import { type RetryPolicy, retryDelayMs, type StreamFailure } from "./retry-policy.ts"

export interface ConnectionCallbacks<Event> {
  readonly onOpen: () => void
  readonly onEvent: (event: Event) => void
  readonly onDone: () => void
  readonly onError: (message: string, status?: number, code?: string) => void
}

/** Opens one connection in some framing: `subscribeSse` with its URL, or `connectionOf` a stream. */
export type Connect<Event> = (callbacks: ConnectionCallbacks<Event>) => { readonly close: () => void }

/** For `ApiClient.stream` and `streamSseEvents`. Pass `onOpen` to them if a listener needs it. */
export const connectionOf =
  <Event>(open: (onOpen: () => void) => Stream.Stream<Event, unknown>): Connect<Event> =>
  ({ onDone, onError, onEvent, onOpen }) => {
    const controller = new AbortController()
    const { signal } = controller
    const read = Stream.runForEach(open(onOpen), (event) => Effect.sync(() => void (signal.aborted || onEvent(event))))
    Effect.runFork(withSilenceLimit(read), { signal }).addObserver((exit) => {
      if (signal.aborted) return
      if (Exit.isSuccess(exit)) return onDone()
      const failure = Cause.squash(exit.cause)
      if (failure instanceof SSEStreamError) onError(failure.message, failure.status, failure.code)
      else onError(failureText(failure), undefined, Cause.hasDies(exit.cause) ? "defect" : undefined)
    })
    return { close: () => controller.abort() }
  }

export interface StreamSource<Event> {
  readonly connect: Connect<Event>
  /** Null for a single connection without retries. */
  readonly retry: RetryPolicy | null
  readonly random?: () => number
}

export interface StreamHandlers<Event> {
  readonly onEvent?: (event: Event) => void
  /** `isReopen` means that an earlier connection ended, so events may have been missed. */
  readonly onOpen?: (isReopen: boolean) => void
  /** The connection has ended, and another will be tried. */
  readonly onDrop?: (failure: StreamFailure | null) => void
  /** The connection has ended, and no other will be tried. */
  readonly onEnd?: (failure: StreamFailure | null) => void
}

/** Listens for the network or the user to come back. */
const onReturn = (listener: () => void): (() => void) => {
  const controller = new AbortController()
  const { signal } = controller
  window.addEventListener("online", listener, { signal })
  window.addEventListener("focus", listener, { signal })
  document.addEventListener("visibilitychange", () => void (document.hidden || listener()), { signal })
  return () => controller.abort()
}

/** How often listeners read again while their stream does without a connection. */
const POLL_MS = 10_000

/** The one reconnect loop. Returns the function that stops it; no handler is called after that. */
export const followStream = <Event>(
  { connect, retry, random = Math.random }: StreamSource<Event>,
  { onDrop, onEnd, onEvent, onOpen }: StreamHandlers<Event>,
): (() => void) => {
  /** Ends the current connection. */
  let disconnect: (() => void) | undefined
  let stopListening: (() => void) | undefined
  /** The wait for the next attempt or, while connected, for the connection to prove stable. */
  let timer: ReturnType<typeof setTimeout> | undefined
  let attempt = 0

  const stop = (): void => {
    clearTimeout(timer)
    stopListening?.()
    stopListening = undefined
    disconnect?.()
    disconnect = undefined
  }

  const waitToReopen = (policy: RetryPolicy, reopen: () => void): void => {
    let shortestMs = Infinity
    const wait = () => {
      const delayMs = retryDelayMs(policy, attempt++, random)
      if (delayMs >= shortestMs) return
      shortestMs = delayMs
      clearTimeout(timer)
      timer = setTimeout(reopen, delayMs)
    }
    wait()
    // By then, the delay may have grown long.
    stopListening = onReturn(() => {
      attempt = 0
      wait()
    })
  }

  const onClosed = (failure: StreamFailure | null): void => {
    stop()
    const mayRetry = () => retry?.shouldRetry?.(failure) ?? true
    if (!retry || !mayRetry()) return onEnd?.(failure)
    waitToReopen(retry, () => {
      stop()
      if (mayRetry()) open(true)
      else onEnd?.(failure)
    })
    onDrop?.(failure)
  }

  const mustGiveWay = () => retry && areConnectionsFew() && (document.hidden || retry.givesWay?.())

  /** Closes or reopens the connection as needed. While a visible page does without it, the listeners read again. */
  const review = (): void => {
    if (disconnect && !mustGiveWay()) return
    stop()
    timer = setTimeout(open, 0, true)
    onDrop?.(null)
  }

  const open = (isReopen: boolean): void => {
    stopListening = onConnectionsChange(review)
    if (mustGiveWay()) {
      if (document.hidden) return
      timer = setTimeout(review, POLL_MS)
      return onOpen?.(isReopen)
    }
    let isLive = true
    disconnect = () => (isLive = false)
    const connection = connect({
      onOpen: () => {
        if (!isLive) return
        if (retry?.resetAfterOpenMs !== undefined) timer = setTimeout(() => (attempt = 0), retry.resetAfterOpenMs)
        onOpen?.(isReopen)
        if (isLive) review() // The stream may have needed a connection only until it opened.
      },
      onEvent: (event) => {
        if (!isLive) return
        if (retry?.resetOnEvent) attempt = 0
        onEvent?.(event)
      },
      onDone: () => void (isLive && onClosed(null)),
      onError: (message, status, code) => void (isLive && onClosed({ message, status, code })),
    })
    // The connection may have ended before `connect` returned.
    if (!isLive) return connection.close()
    disconnect = () => {
      isLive = false
      connection.close()
    }
  }

  open(false)
  return stop
}
