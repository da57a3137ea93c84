/*
 * Maps the state of an automation card to its buttons and texts, without any rendering or
 * requests. The mode and the enabled flag pick the candidate buttons, and the card's own list of
 * actions narrows them. The status text weighs what the message has stored against what a press
 * has just achieved on this page.
 */
import type {
  EntityCardAction,
  EntityCardConnectorState,
  EntityCardResolution,
} from "#web/api/actions/action-records.ts"

export interface AutomationCardButton {
  readonly label: string
  readonly isPrimary: boolean
  /**
   * What is sent to the backend, while the resolution is the state that a successful press leads
   * to. They differ in wording: turn_off leads to "paused".
   */
  readonly action: EntityCardAction["actions"][number]
  readonly resolution: EntityCardResolution
  /** Completes "Couldn't …". */
  readonly verb: string
}

const BUTTONS = {
  skip: { label: "Skip", isPrimary: false, action: "skip", resolution: "skipped", verb: "skip" },
  delete: { label: "Delete", isPrimary: false, action: "delete", resolution: "deleted", verb: "delete" },
  turnOn: { label: "Turn on", isPrimary: true, action: "turn_on", resolution: "turned_on", verb: "turn on" },
  pause: { label: "Pause", isPrimary: true, action: "turn_off", resolution: "paused", verb: "pause" },
} as const

/**
 * An existing automation that is enabled gets Delete and Pause, a paused one Delete and Turn on.
 */
export const automationCardButtons = (card: EntityCardAction): ReadonlyArray<AutomationCardButton> => {
  const buttons =
    card.mode === "offer"
      ? [BUTTONS.skip, BUTTONS.turnOn]
      : [BUTTONS.delete, card.enabled ? BUTTONS.pause : BUTTONS.turnOn]
  // Drops what the card doesn't allow, so the result can be empty.
  return buttons.filter(({ action }) => card.actions.includes(action))
}

const RESOLUTION_LABELS: Readonly<Record<EntityCardResolution, string>> = {
  turned_on: "Turned on",
  skipped: "Skipped",
  paused: "Paused",
  deleted: "Deleted",
  dismissed: "Dismissed",
}

export const automationCardStatusText = (
  { mode, resolution, status }: EntityCardAction,
  localResolution: EntityCardResolution | null,
): string => {
  // The local resolution counts only while the stored card is still pending; after that the
  // message decides.
  if (status === "pending") return localResolution ? RESOLUTION_LABELS[localResolution] : "Waiting on you"
  if (resolution) return RESOLUTION_LABELS[resolution]
  if (status === "dismissed") return "Dismissed"
  // Reached by a card that is settled but has no resolution stored.
  return mode === "offer" ? "Turned on" : "Done"
}

export const connectorStateText = ({ needsApprovalTools, needsReauth }: EntityCardConnectorState): string => {
  // Goes first, so an expired connection hides the number of tools that need approval.
  if (needsReauth) return "Needs reconnecting"
  if (needsApprovalTools === 1) return "1 tool needs approval"
  return needsApprovalTools > 1 ? `${needsApprovalTools} tools need approval` : "Connected"
}

export const leftOutConnectorsNote = (labels: ReadonlyArray<string>): string | null =>
  labels.length === 0
    ? null
    : `Turning this on leaves out ${labels.join(", ")}, which ${labels.length === 1 ? "needs" : "need"} reconnecting.`
