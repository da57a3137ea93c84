import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import { isAcceptableMeetingUrl, linksMatch } from "#contract/meeting-link/meeting-key.ts"
import { firstMeetingLinkInText } from "#contract/meeting-link/written-link.ts"
import type { MeetingSessionResponse } from "#web/api/calls/meeting-session.ts"
import type { ClientPlatform } from "#web/base/client-identity.ts"
import type { ModeLookup } from "./link-meeting.ts"
import { type LinkMeetingDescription, meetingCaption } from "./meeting-caption.ts"

export const CHIP_ACTION_LABELS = {
  join_and_transcribe: "Join and transcribe",
  start_transcribing: "Start transcribing",
  add_orvo_to_call: "Add Orvo to call",
  join_and_add_orvo: "Join and add Orvo",
  open_desktop: "Open Orvo desktop to transcribe",
} as const

export type ChipAction = keyof typeof CHIP_ACTION_LABELS

export type ChipModel =
  | { readonly kind: "checking" }
  | { readonly kind: "unavailable" }
  | { readonly kind: "dont_record" }
  | { readonly kind: "already_on_call"; readonly text: string }
  | { readonly kind: "actions"; readonly main: ChipAction; readonly menu: ReadonlyArray<ChipAction> }

export interface LinkChip {
  readonly model: ChipModel
  /** As analytics reports it. */
  readonly mode: PerMeetingMode | "unknown"
}

type ActiveCall = Pick<MeetingSessionResponse, "meetingLink" | "source">

/** The part of the chip actions that says what a chip shows. */
export interface ChipFacts {
  readonly surface: ClientPlatform
  readonly activeMeeting: ActiveCall | null
  readonly lookupMode: (link: string) => ModeLookup
  readonly describeMeeting: (link: string) => LinkMeetingDescription | null
}

export const activeMeetingForChips = (meeting: MeetingSessionResponse | null): ActiveCall | null =>
  meeting?.status === "active" ? { meetingLink: meeting.meetingLink, source: meeting.source } : null

export const meetingLinkOfMessage = (content: string): string | null => {
  const link = firstMeetingLinkInText(content)
  return isAcceptableMeetingUrl(link) ? link : null
}

const offering = (main: ChipAction, ...menu: ReadonlyArray<ChipAction>): ChipModel => ({ kind: "actions", main, menu })

export const meetingLinkChipModel = (
  { activeMeeting, surface }: Pick<ChipFacts, "activeMeeting" | "surface">,
  link: string,
  lookup: ModeLookup,
): ChipModel => {
  if (activeMeeting && linksMatch(activeMeeting.meetingLink, link)) {
    const text = activeMeeting.source === "bot" ? "Orvo is on this call" : "Already transcribing this call"
    return { kind: "already_on_call", text }
  }
  if (lookup.status !== "known") return { kind: lookup.status === "loading" ? "checking" : "unavailable" }
  if (lookup.mode === "do_not_record") return { kind: "dont_record" }
  if (surface === "web") return offering("add_orvo_to_call", "join_and_add_orvo", "open_desktop")
  if (lookup.mode === null) return { kind: "unavailable" }
  return lookup.mode === "call_participant"
    ? offering("add_orvo_to_call", "join_and_add_orvo")
    : offering("join_and_transcribe", "start_transcribing")
}

export const chipAnalyticsMode = (model: ChipModel, lookup: ModeLookup): LinkChip["mode"] => {
  if (model.kind === "dont_record") return "do_not_record"
  return (model.kind === "actions" && lookup.status === "known" && lookup.mode) || "unknown"
}

export const buildLinkChip = (facts: ChipFacts | null, link: string | null): LinkChip | null => {
  if (!facts || link === null) return null
  const lookup = facts.lookupMode(link)
  const model = meetingLinkChipModel(facts, link, lookup)
  return { model, mode: chipAnalyticsMode(model, lookup) }
}

/** A notice belongs to the state that it was shown in. */
export const chipStateKey = (chip: LinkChip | null): string | null =>
  chip && (chip.model.kind === "actions" ? `actions:${chip.model.main}` : chip.model.kind)

export const chipCaption = (facts: ChipFacts, link: string): string | null => {
  const description = facts.describeMeeting(link)
  return description && meetingCaption(description, new Date())
}
