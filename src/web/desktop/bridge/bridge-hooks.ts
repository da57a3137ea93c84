import type { Schema } from "effect"
import { useEffect, useEffectEvent, useMemo } from "react"
import type { InvokeChannel, PayloadOf, PushChannel } from "#contract/bridge/channel-schemas.ts"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { type DesktopBridgeClient, getDesktopBridge, runBridgeInvoke } from "#web/base/desktop-bridge-client.ts"

export interface BridgeOverride {
  /** Used in place of the page's own client. */
  readonly bridge?: DesktopBridgeClient | undefined
}

/** One client for the life of the view, so that its subscriptions are made once. */
export const useDesktopBridge = (override?: DesktopBridgeClient): DesktopBridgeClient =>
  useMemo(() => override ?? getDesktopBridge(), [override])

/** Calls the listener of the latest render, without subscribing again. */
export const useBridgePush = <S extends Schema.ConstraintDecoder<unknown>>(
  bridge: DesktopBridgeClient,
  channel: PushChannel,
  payload: S,
  listener: (payload: S["Type"]) => void,
): void => {
  const onPush = useEffectEvent(listener)
  useEffect(() => bridge.on(channel, payload, (pushed) => onPush(pushed)), [bridge, channel, payload])
}

/** Fire and forget. Does nothing in a browser. */
export const tellDesktop = <Channel extends InvokeChannel>(
  bridge: DesktopBridgeClient,
  channel: Channel,
  payload: PayloadOf<Channel>,
): void => {
  if (bridge.isAvailable) runBridgeInvoke(bridge.invoke(channel, payload, EmptyPayload))
}

/** Sends at mount and whenever the payload changes by value. Null sends nothing and resets the comparison. */
export const useTellOnChange = <Channel extends InvokeChannel>(
  bridge: DesktopBridgeClient,
  channel: Channel,
  payload: PayloadOf<Channel> | null,
): void => {
  const text = payload === null ? null : JSON.stringify(payload)
  useEffect(() => {
    if (text !== null) tellDesktop(bridge, channel, JSON.parse(text))
  }, [bridge, channel, text])
}
