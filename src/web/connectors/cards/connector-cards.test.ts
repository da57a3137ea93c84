import { expect, test } from "vitest"
import { MICROSOFT_STATUS_DEFAULT } from "../calendar/use-calendar-connection-status.ts"
import { type DataSourceStatus, DISCONNECTED_DATA_SOURCE_STATUS } from "../data-sources/data-source-status.ts"
import { outlookCalendarCard } from "./calendar-cards.ts"
import { type ConnectorCardModel, orderConnectorCards } from "./connector-card-model.ts"
import { dataSourceCard } from "./data-source-cards.ts"

type Facts = Partial<DataSourceStatus & Parameters<typeof dataSourceCard>[0]["entry"]> & {
  readonly statusUnconfirmed?: boolean
}

const ENTRY = { provider: "linear", name: "Linear", helperText: "", icon: "" }
const calls: Array<string> = []

const cardOf = (facts: Facts) =>
  dataSourceCard({
    entry: { ...ENTRY, requiresInstance: false, requiresOrganizationCredential: false, ...facts },
    status: { ...DISCONNECTED_DATA_SOURCE_STATUS, requiresOrganizationApproval: false, ...facts },
    statusUnconfirmed: facts.statusUnconfirmed ?? false,
    isVerifying: false,
    slackWorkspaceInstalled: true,
    connect: () => calls.push("connects"),
    openDetail: () => calls.push("opens"),
  })

/** The members of the card's access, each action with what it does. */
const offerOf = ({ access, onOpenDetail }: ConnectorCardModel): string => {
  const members = access.kind === "gated" ? access.gate : { ...access, ...access.capabilityAction }
  const offers = Object.entries(members).flatMap(([key, value]) => {
    if (typeof value !== "function") return value === true ? [key] : []
    value()
    return [`${key} ${calls.pop()}`]
  })
  return [members.kind, ...offers, ...(onOpenDetail ? ["detail"] : [])].join(", ")
}

const NEEDS_APPROVAL = { requiresOrganizationApproval: true }
const APPROVED: Facts = { ...NEEDS_APPROVAL, orgApproval: { state: "reported", requestedAt: null, approvedAt: null } }
const keys = (source: "missing" | "organization"): Facts => ({
  requiresOrganizationCredential: true,
  organizationCredential: {
    source,
    redirectUri: null,
    setAt: null,
    setByMe: false,
    clearedAt: null,
    clearedByMe: false,
  },
})

test.each<[string, Facts, string]>([
  ["plain", {}, "direct, onConnect connects"],
  ["expired", { needsReauth: true }, "direct, onReconnect connects"],
  ["lacking editing", { connected: true, missingCapabilities: ["editing"] }, "direct, onEnable connects, detail"],
  ["needing an instance", { requiresInstance: true }, "direct, detail"],
  ["Slack with the bot installed", { provider: "slack" }, "direct, onConnect connects, detail"],
  ["awaiting approval", NEEDS_APPROVAL, "org_approval, onConnect connects, detail"],
  ["with admin steps", { adminSetup: { steps: ["a"], redirectUri: null } }, "org_approval, onConnect connects, detail"],
  ["gated, with an instance", { ...NEEDS_APPROVAL, requiresInstance: true }, "org_approval, onConnect opens, detail"],
  ["approved", APPROVED, "direct, approvedByAdmin, onConnect connects, detail"],
  ["approved and connected", { ...APPROVED, connected: true }, "direct, detail"],
  ["without keys", { ...NEEDS_APPROVAL, ...keys("missing") }, "organization_credential, onOpenSetup opens, detail"],
  ["connected without keys", { ...keys("missing"), connected: true }, "direct, detail"],
  ["with keys", keys("organization"), "direct, detail"],
  ["unconfirmed", { ...NEEDS_APPROVAL, ...keys("missing"), statusUnconfirmed: true }, "direct, detail"],
])("the card of a connector: %s", (_, facts, offer) => {
  expect(offerOf(cardOf(facts))).toBe(offer)
})

test("linked cards come first, each group by name", () => {
  const cards = [
    { name: "apollo" },
    { name: "Zoom", connected: true },
    { name: "Clay" },
    { name: "Gong", needsReauth: true },
  ]
  expect(orderConnectorCards(cards.map(cardOf)).map(({ name }) => name)).toEqual(["Gong", "Zoom", "apollo", "Clay"])
})

test.each([
  ["not_connected", "none", [false, undefined]],
  ["not_connected", "requested", [true, "2025-03-03"]],
  ["not_connected", "declined", [true, undefined]],
  ["connected", "requested", [true, undefined]],
  ["unavailable", "requested", null],
] as const)(
  "Outlook Calendar, %s with the approval %s, has the detail and request time %j",
  (connection, state, shown) => {
    const approval = { ...MICROSOFT_STATUS_DEFAULT.approval, state, requestedAt: "2025-03-03" }
    const card = outlookCalendarCard({ connection, approval, connect: async () => {} }, () => {})
    expect(
      card?.access.kind === "direct" ? ["onOpenDetail" in card, card.access.awaitingAdminApprovalAt] : card,
    ).toEqual(shown)
  },
)
