import { Data, Effect, Result, type Schema } from "effect"
import type { InvokeChannel, PayloadOf, PushChannel } from "#contract/bridge/channel-schemas.ts"
import type { OrvoDesktop } from "#contract/bridge/desktop-bridge.ts"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { PanelOpenSettingsPayload } from "#contract/overlay/panel.ts"
import { decodePayload, parseErrorShape as formatSchemaIssues } from "#contract/common/parse-error-shape.ts"
import { orvoDesktop } from "./desktop.ts"

export class DesktopBridgeError extends Data.TaggedError("DesktopBridgeError")<{ readonly message: string }> {}

type Decoder = Schema.ConstraintDecoder<unknown>

/** The bridge to the main process, with decoded responses and pushes. In an ordinary browser every request fails. */
export interface DesktopBridgeClient {
  readonly isAvailable: boolean
  /** Sends nothing until the Effect is run, and has no timeout. */
  readonly invoke: <C extends InvokeChannel, S extends Decoder>(
    channel: C,
    payload: PayloadOf<C>,
    answer: S,
  ) => Effect.Effect<S["Type"], DesktopBridgeError>
  /** Returns the function that removes this listener. */
  readonly on: <S extends Decoder>(
    channel: PushChannel,
    payload: S,
    listener: (payload: S["Type"]) => void,
  ) => () => void
}

const doNothing = () => {}

const unavailableClient: DesktopBridgeClient = {
  isAvailable: false,
  invoke: (channel) =>
    Effect.fail(
      new DesktopBridgeError({
        message: `Desktop bridge unavailable: cannot invoke "${channel}" outside the desktop shell`,
      }),
    ),
  on: () => doNothing,
}

const clientOf = (desktop: OrvoDesktop): DesktopBridgeClient => ({
  isAvailable: true,
  invoke: (channel, payload, answer) => {
    const failure = (what: string) => new DesktopBridgeError({ message: `invoke "${channel}" ${what}` })
    return Effect.tryPromise({
      try: () => desktop.invoke(channel, payload),
      catch: (reason) => failure(`failed: ${String(reason)}`),
    }).pipe(
      Effect.flatMap((received) =>
        Effect.mapError(Effect.fromResult(decodePayload(answer)(received)), (error) =>
          failure(`response failed validation: ${formatSchemaIssues(error)}`),
        ),
      ),
    )
  },
  on: (channel, payload, listener) => {
    const decode = decodePayload(payload)
    return desktop.on(channel, (received) =>
      Result.match(decode(received), {
        onSuccess: listener,
        onFailure: (error) =>
          console.warn(`Dropped malformed "${channel}" push payload`, { issues: formatSchemaIssues(error) }),
      }),
    )
  },
})

export const getDesktopBridge = (): DesktopBridgeClient => {
  const desktop = orvoDesktop()
  return desktop ? clientOf(desktop) : unavailableClient
}

/** For requests whose response nobody needs. A failure is only logged. */
export const runBridgeInvoke = (invoke: Effect.Effect<unknown, DesktopBridgeError>): void => {
  const warn = (error: DesktopBridgeError) => Effect.sync(() => console.warn("Desktop bridge invoke failed", { error }))
  Effect.runFork(Effect.catch(invoke, warn))
}

/** The call panel has no settings dialog of its own: it asks for the main window's. */
export const openDesktopSettingsSection = (request: PanelOpenSettingsPayload, client = getDesktopBridge()): void =>
  runBridgeInvoke(client.invoke(IpcChannel.PanelOpenSettings, request, EmptyPayload))
