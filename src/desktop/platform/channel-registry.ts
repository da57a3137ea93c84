import { ipcMain } from "electron"
import type { AnswerOf, InvokeChannel } from "#contract/bridge/channel-schemas.ts"
import { logWarning } from "../common/log-lines.ts"
import { logSafeUrl } from "../common/log-safe-url.ts"
import type { RunFork } from "../common/run-fork.ts"
import {
  type InvokeEvent,
  isSameRendererOrigin,
  OVERLAY_RENDERER_URL,
  RENDERER_URL,
  type SenderFrame,
} from "./renderer-frames.ts"

const isOwnTopFrame = (frame: SenderFrame | null): boolean =>
  frame !== null &&
  !frame.parent &&
  [RENDERER_URL, OVERLAY_RENDERER_URL].some((page) => isSameRendererOrigin(frame.url, page))

/** What a page gets. Null, where a channel has no such answer, makes the page's request fail. */
type Reply<C extends InvokeChannel> = AnswerOf<C> | null

/**
 * Registers the single handler of each channel that pages invoke. Only messages from the top frame of one of the app's
 * own pages reach it; a handler may restrict its senders further.
 */
export interface ChannelRegistry {
  readonly register: <C extends InvokeChannel>(
    channel: C,
    /** Decodes the payload itself: a page may send anything. */
    handler: (event: InvokeEvent, payload: unknown) => Reply<C> | Promise<Reply<C>>,
    /** The answer to every other sender, by default an empty object. */
    options?: { readonly refusal: Reply<C> },
  ) => void
}

export const makeChannelRegistry = (runFork: RunFork): ChannelRegistry => ({
  register: (channel, handler, { refusal } = { refusal: {} }) =>
    ipcMain.handle(channel, ({ sender, senderFrame }, payload: unknown) => {
      if (isOwnTopFrame(senderFrame)) {
        return handler({ senderFrame, senderPageId: sender.isDestroyed() ? null : sender.id }, payload)
      }
      const senderUrl = senderFrame && logSafeUrl(senderFrame.url)
      runFork(logWarning(`Dropped ${channel} from a foreign or disposed frame`, { senderUrl }))
      return refusal
    }),
})
