import { Array, Result } from "effect"
import { ConnectorProvider, connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import { isReachable, sendToChat } from "../../chat/chat-delivery.ts"
import { DIRECT_MESSAGE } from "../../chat/chat-store.ts"
import { asPlainMarkdown } from "../../companion/reading/spoken-lines.ts"
import { wordsOf } from "../knowledge/accounts.ts"
import { isConnected, mcpToolName } from "../knowledge/connector-access.ts"
import { hasCalendar } from "../knowledge/read-calendar.ts"
import { created, edited, sourceRef } from "../knowledge/sources.ts"
import type { Turn } from "../turns/turn.ts"
import { bold, listed } from "../wording.ts"
import type { Intent } from "./intent.ts"
import { chips, connectorSuggestion, needsCalendar } from "./offers.ts"
import { withPermission } from "./with-permission.ts"

const RECOMMENDED: Partial<Record<ConnectorProvider, string>> = {
  hubspot: "See your deals, and log notes on them",
  gmail: "Save follow-ups as drafts",
  slack: "Get briefs and summaries as messages",
  notion: "Bring in your team's pages",
  salesforce: "Review your open opportunities",
}

export const connect: Intent = {
  cue: /\b((re)?connect|connectors?|integrations?|link|set up)\b/i,
  answer: (turn) => {
    const { person, text, world } = turn
    if (/\bcalendar\b/i.test(text)) {
      return hasCalendar(turn)
        ? { text: "Your calendar is connected.", actions: [chips("Catch me up on today")] }
        : needsCalendar()
    }
    const words = wordsOf(text)
    const named = ConnectorProvider.literals.filter((provider) => words.includes(provider))
    // The other cues are also used for meetings.
    if (named.length === 0 && !/connect|integration/i.test(text)) return null
    const wanted = named.length > 0 ? named : (Object.keys(RECOMMENDED) as Array<ConnectorProvider>)
    const rows = wanted
      .filter((provider) => !isConnected(world, person, provider))
      .slice(0, 3)
      .map((provider) => ({
        provider,
        reason: RECOMMENDED[provider] ?? `Use ${connectorProviderLabel(provider)} from here`,
      }))
    if (!Array.isArrayNonEmpty(rows))
      return { text: `You have connected ${listed(wanted.map(connectorProviderLabel))} already.` }
    return {
      title: "Connect tools",
      text: named.length > 0 ? "You can connect it right here." : "These would help the most.",
      actions: [connectorSuggestion("Connect your tools", rows)],
    }
  },
}

/** The assistant's last substantial answer. Its remarks about approvals and earlier posts don't count. */
const lastAnswer = ({ thread }: Turn): string | undefined =>
  thread.messages.findLast(({ content, role }) => role === "assistant" && content.includes("\n"))?.content

const NOTES_DOCUMENT = "Account notes"

export const addToDriveNotes: Intent = {
  cue: /\b(add|append) (this|that|it)\b.{0,40}\b(drive|google doc)\b/i,
  answer: (turn) => {
    const text = lastAnswer(turn)
    if (!text) return { text: "There is no answer in this thread to add yet." }
    const args = { document: NOTES_DOCUMENT, text }
    return withPermission(turn, {
      provider: "drive",
      tool: "update_doc",
      action: "edit a document in Google Drive",
      args,
      run: ({ person, steps, world }) => {
        steps.push({
          toolName: mcpToolName("drive", "update_doc"),
          label: "Editing the document",
          args,
          provider: "drive",
          sources: [edited(sourceRef("drive", `notes-${person.id}`, NOTES_DOCUMENT, null))],
        })
        const { driveNotes } = world.assistant
        return {
          text: `I added it to the end of ${bold(NOTES_DOCUMENT)}.`,
          save: () => void driveNotes.set(person.id, [...(driveNotes.get(person.id) ?? []), text]),
        }
      },
    })
  },
}

export const sendToSlack: Intent = {
  cue: /\b(send|post|share) (this|that|it)\b.{0,40}(\bslack\b|#[\w-])/i,
  answer: (turn) => {
    const { person, thread, world } = turn
    const body = lastAnswer(turn)
    if (!body) return { text: "There is no answer in this thread to send yet." }

    const channelName = /#([\w-]+)/.exec(turn.text)?.[1]
    const channel = world.chat
      .workspaceOf(person.organizationId)
      .channels.find((each) => each.channelName === channelName)
    const destination = channelName
      ? ({ type: "channel", channelId: channel?.channelId ?? null } as const)
      : DIRECT_MESSAGE
    const place = channelName ? `#${channelName}` : "your direct messages"
    const unreachable = {
      text: `I can't post in ${asPlainMarkdown(place)}, because I haven't been added to that channel.`,
    }
    if (!isReachable(world, person, destination)) return unreachable

    const args = { channel: place, text: body }
    return withPermission(turn, {
      provider: "slack",
      tool: "slack_send_message",
      action: "send a message in Slack",
      args,
      // Posted immediately instead of in `save`, because the reply says whether Slack has accepted the message.
      run: ({ steps }) => {
        const posted = sendToChat(world, person, destination, {
          category: "user_initiated",
          title: thread.title,
          body,
          appUrl: null,
        })
        if (Result.isFailure(posted)) return { text: `Slack didn't take it. ${posted.failure.message}` }
        const sources = [created(sourceRef("slack", posted.success.messageId, thread.title, null))]
        steps.push({
          toolName: mcpToolName("slack", "slack_send_message"),
          label: "Sending the message",
          args,
          provider: "slack",
          sources,
        })
        return { text: `Sent to ${asPlainMarkdown(place)} on Slack.` }
      },
    })
  },
}
