import { randomUUID } from "node:crypto"
import type { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type {
  ChatDeliveryCategory,
  ChatDeliveryDestination,
  ChatDeliveryReceipt,
  ChatDeliverySettings,
} from "#web/api/chat/chat-delivery.ts"
import type { Member } from "../connectors/connector-store.ts"
import type { StoreDeps } from "../events.ts"
import { makeInstallStore } from "./install-store.ts"

/** Slack splits messages that are longer than this. */
const CHUNK_LENGTH = 4000

export interface Channel {
  readonly channelId: string
  readonly channelName: string
  readonly isPrivate: boolean
  botIsMember: boolean
}

/** The Slack workspace of an organisation. */
export interface ChatWorkspace {
  readonly id: string
  name: string
  readonly channels: Array<Channel>
  isBotInstalled: boolean
}

export interface ChatMessage {
  readonly category: ChatDeliveryCategory
  readonly title: string
  readonly body: string
  readonly appUrl: string | null
}

export interface PostedMessage extends ChatMessage {
  readonly userId: UserId
  readonly idempotencyKey: string | null
  readonly receipt: ChatDeliveryReceipt
}

export const DIRECT_MESSAGE: ChatDeliveryDestination = { type: "dm", channelId: null }

const DEFAULT_SETTINGS: ChatDeliverySettings = {
  callSummariesEnabled: true,
  remindersEnabled: true,
  prepEnabled: true,
  userInitiatedSendsEnabled: true,
  callSummariesDestination: DIRECT_MESSAGE,
  remindersDestination: DIRECT_MESSAGE,
  prepDestination: DIRECT_MESSAGE,
  userInitiatedSendsDestination: DIRECT_MESSAGE,
}

const slackId = (kind: "C" | "D" | "T", source: string = randomUUID()) =>
  kind + source.replaceAll("-", "").slice(-10).toUpperCase()

export const newChannel = (channelName: string, isPrivate = false): Channel => ({
  channelId: slackId("C"),
  channelName,
  isPrivate,
  botIsMember: false,
})

/** Slack's own data, and the delivery settings. The users' connections to Slack are in `world.connectors`. */
export const makeChatStore = (deps: StoreDeps) => {
  const workspaces = new Map<OrganizationId, ChatWorkspace>()
  const settings = new Map<UserId, ChatDeliverySettings>()
  const posted: Array<PostedMessage> = []

  const workspaceOf = (organizationId: OrganizationId): ChatWorkspace => {
    if (!workspaces.has(organizationId)) {
      const channels = [newChannel("general"), newChannel("random")]
      workspaces.set(organizationId, { id: slackId("T"), name: "Sales team", channels, isBotInstalled: false })
    }
    return workspaces.get(organizationId)!
  }

  return {
    workspaceOf,
    installs: makeInstallStore(deps),
    /** All messages posted to Slack, oldest first. */
    posted,

    settingsOf: (userId: UserId): ChatDeliverySettings => settings.get(userId) ?? DEFAULT_SETTINGS,
    saveSettings: (userId: UserId, next: ChatDeliverySettings): void => void settings.set(userId, next),

    /** Uninstalling the bot removes it from all channels, and it must be invited to each of them again. */
    setBotInstalled: (organizationId: OrganizationId, isInstalled: boolean): void => {
      const workspace = workspaceOf(organizationId)
      workspace.isBotInstalled = isInstalled
      if (!isInstalled) for (const channel of workspace.channels) channel.botIsMember = false
    },

    /** Posts without any checks, which `sendToChat` and `deliverToChat` do. A null channel means a direct message. */
    post: (
      member: Member,
      channelId: string | null,
      message: ChatMessage,
      idempotencyKey: string | null = null,
    ): ChatDeliveryReceipt => {
      const earlier = posted.find((each) => each.userId === member.id && each.idempotencyKey === idempotencyKey)
      if (earlier && idempotencyKey !== null) return earlier.receipt
      const receipt = {
        channelId: channelId ?? slackId("D", member.id),
        messageId: randomUUID(),
        sentAt: new Date(deps.now()),
        chunkCount: Math.max(1, Math.ceil((message.title.length + message.body.length) / CHUNK_LENGTH)),
      }
      posted.push({ ...message, userId: member.id, idempotencyKey, receipt })
      return receipt
    },
  }
}
