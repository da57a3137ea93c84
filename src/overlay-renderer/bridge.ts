import { Result, Schema } from "effect"
import type { OrvoOverlay } from "#contract/bridge/overlay-bridge.ts"
import {
  type OverlayActionPayload,
  type OverlayInputTransparencyPayload,
  type OverlayPillDragPayload,
  OverlayPillLevelPayload,
  type OverlayPillResizePayload,
  OverlayPillShowPayload,
  OverlayPillSpeakerPayload,
  OverlayShowPayload,
} from "#contract/overlay/overlay.ts"
import { parseErrorShape } from "#contract/common/parse-error-shape.ts"

export interface BridgeSubscriber {
  readonly onShow: (payload: OverlayShowPayload) => void
  readonly onPillShow: (payload: OverlayPillShowPayload) => void
  readonly onPillLevel: (payload: OverlayPillLevelPayload) => void
  readonly onPillSpeaker: (payload: OverlayPillSpeakerPayload) => void
  readonly onDismiss: () => void
}

/** The page's connection to the main process. Sending never throws, and its result isn't awaited. */
export interface Bridge {
  /** Delivers what the subscriber has missed before it returns the unsubscribe function. */
  readonly subscribe: (subscriber: BridgeSubscriber) => () => void
  readonly dispatch: (action: OverlayActionPayload) => void
  readonly dragBy: (delta: OverlayPillDragPayload) => void
  readonly resizeBy: (delta: OverlayPillResizePayload) => void
  readonly setInputTransparency: (payload: OverlayInputTransparencyPayload) => void
}

interface PageWorld {
  readonly orvoOverlay?: OrvoOverlay
}

const nothing = () => {}

const INERT_BRIDGE: Bridge = {
  subscribe: () => nothing,
  dispatch: nothing,
  dragBy: nothing,
  resizeBy: nothing,
  setInputTransparency: nothing,
}

const logDropped = (channel: string, error: Schema.SchemaError): void =>
  console.warn("Dropped malformed overlay payload", { channel, issues: parseErrorShape(error) })

const receivePushes = ({ channels, on }: OrvoOverlay): Bridge["subscribe"] => {
  const subscribers = new Set<BridgeSubscriber>()
  /** Delivered to the next subscriber: either the current content, or a dismissal that no subscriber has received. */
  let missed: {
    readonly show?: OverlayShowPayload
    readonly pill?: OverlayPillShowPayload
    readonly speaker?: OverlayPillSpeakerPayload
    readonly dismissOwed: boolean
  } = { dismissOwed: false }

  const listen = <Payload>(channel: string, schema: Schema.Decoder<Payload>, handle: (payload: Payload) => void) => {
    const decode = Schema.decodeUnknownResult(schema)
    on(channel, (raw) => {
      const decoded = decode(raw)
      if (Result.isFailure(decoded)) logDropped(channel, decoded.failure)
      else handle(decoded.success)
    })
  }

  listen(channels.OverlayShow, OverlayShowPayload, (show) => {
    missed = { ...missed, show, dismissOwed: false }
    for (const subscriber of [...subscribers]) subscriber.onShow(show)
  })
  listen(channels.OverlayPillShow, OverlayPillShowPayload, (pill) => {
    missed = { ...missed, pill, dismissOwed: false }
    for (const subscriber of [...subscribers]) subscriber.onPillShow(pill)
  })
  listen(channels.OverlayPillSpeaker, OverlayPillSpeakerPayload, (speaker) => {
    missed = { ...missed, speaker, dismissOwed: false }
    for (const subscriber of [...subscribers]) subscriber.onPillSpeaker(speaker)
  })
  listen(channels.OverlayPillLevel, OverlayPillLevelPayload, (level) => {
    for (const subscriber of [...subscribers]) subscriber.onPillLevel(level)
  })
  on(channels.OverlayDismiss, () => {
    missed = { dismissOwed: subscribers.size === 0 }
    for (const subscriber of [...subscribers]) subscriber.onDismiss()
  })

  return (subscriber) => {
    subscribers.add(subscriber)
    const { dismissOwed, pill, show, speaker } = missed
    missed = { ...missed, dismissOwed: false }
    if (show) subscriber.onShow(show)
    if (pill) subscriber.onPillShow(pill)
    if (speaker) subscriber.onPillSpeaker(speaker)
    if (dismissOwed) subscriber.onDismiss()
    return () => void subscribers.delete(subscriber)
  }
}

export const makeBridge = ({ orvoOverlay } = globalThis as PageWorld): Bridge => {
  if (!orvoOverlay) return INERT_BRIDGE
  const { channels } = orvoOverlay
  // Async, so that an error that is thrown synchronously becomes a rejection.
  const invoke = async (channel: string, payload: unknown) => orvoOverlay.invoke(channel, payload)
  const sender = (channel: string, failureText: string) => (payload: unknown) =>
    void invoke(channel, payload).catch((error: unknown) => console.warn(failureText, error))

  return {
    subscribe: receivePushes(orvoOverlay),
    dispatch: sender(channels.OverlayAction, "Overlay dispatch failed"),
    dragBy: sender(channels.OverlayPillDrag, "Overlay drag failed"),
    resizeBy: sender(channels.OverlayPillResize, "Overlay resize failed"),
    setInputTransparency: sender(channels.OverlayInputTransparency, "Overlay input transparency failed"),
  }
}
