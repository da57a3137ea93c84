import { Schema } from "effect"
import {
  type ExternalLinkConfirmPayload,
  type ExternalLinkOpenedResponse,
  ExternalLinkPayload,
  ExternalLinkTokenPayload,
} from "#contract/shell/external-link.ts"
import type { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { makeLogger } from "../../common/logger.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { ChannelRegistry } from "../../platform/channel-registry.ts"
import type { ExternalLinks } from "./external-links.ts"

export interface ExternalLinkChannelsDeps {
  readonly channels: ChannelRegistry
  readonly externalLinks: Omit<ExternalLinks, "shell">
  readonly runFork: RunFork
}

const isLink = Schema.is(ExternalLinkPayload)
const isToken = Schema.is(ExternalLinkTokenPayload)

/** Any page with the bridge may use these channels, because they allow no more than opening a window does. */
export const registerExternalLinkChannels = ({ channels, externalLinks, runFork }: ExternalLinkChannelsDeps): void => {
  const logger = makeLogger(runFork)
  const questions = externalLinks.getConfirmSink()

  const handleExternalLinkOpen = (payload: unknown): EmptyPayload => {
    if (isLink(payload)) externalLinks.routeExternalOpen(payload.url, "ipc")
    return {}
  }

  const handleConfirmedOpen = (payload: unknown): ExternalLinkOpenedResponse => {
    if (!isToken(payload)) return { opened: false }
    const question = questions.redeemToken(payload.token)
    if (question) externalLinks.openInSystemBrowser(question.url, "confirmed", question.via)
    else logger.warn("[desktop] confirmed-open for an unknown or evicted token")
    return { opened: question !== undefined }
  }

  const handleCancel = (payload: unknown): EmptyPayload => {
    if (isToken(payload)) questions.discardToken(payload.token)
    return {}
  }

  const handlePendingGet = (): ExternalLinkConfirmPayload | null => questions.recoverPending() ?? null

  channels.register(IpcChannel.ExternalLinkOpen, (_event, payload) => handleExternalLinkOpen(payload))
  channels.register(IpcChannel.ExternalLinkConfirmedOpen, (_event, payload) => handleConfirmedOpen(payload), {
    refusal: { opened: false },
  })
  channels.register(IpcChannel.ExternalLinkCancel, (_event, payload) => handleCancel(payload))
  channels.register(IpcChannel.ExternalLinkPendingGet, handlePendingGet, { refusal: null })
}
