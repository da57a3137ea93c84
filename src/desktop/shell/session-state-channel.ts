import { IpcChannel } from "#contract/ipc-channel.ts"
import type { SessionStateSnapshotPayload } from "#contract/session-state.ts"
import type { ChannelRegistry } from "../platform/channel-registry.ts"
import { isMainWindowFrame, RENDERER_URL } from "./renderer-frames.ts"

/** Tells a page whether somebody is signed in. Anyone but the app's own pages learns nothing. */
export const registerSessionStateChannel = (
  channels: ChannelRegistry,
  snapshot: () => SessionStateSnapshotPayload,
): void =>
  channels.register(IpcChannel.AuthSessionStateGet, ({ senderFrame }): SessionStateSnapshotPayload =>
    isMainWindowFrame(senderFrame, RENDERER_URL) ? snapshot() : { status: "unauthenticated" },
  )
