/*
 * Checks the pure rules behind the automation cards: button labels, status text, connector states,
 * the note on connectors left out, and the retry button with its failure code. Nothing is
 * rendered. Each table row gives only the fields that differ from a pending default card, and the
 * helpers fill in the rest before the rule is called.
 */
import { expect, test } from "vitest"
import type { EntityCardAction } from "#web/api/actions/action-records.ts"
import {
  automationCardButtons,
  automationCardStatusText,
  connectorStateText,
  leftOutConnectorsNote,
} from "./automation-card-rules.ts"
import { type RunRetryAction, runRetryButtonState, type RunRetryFacts, runRetryFailureCode } from "./run-retry-rules.ts"

/**
 * The cast lets a row leave out fields that the rules under test don't read. Spreading `fields`
 * last lets a row override a default.
 */
const card = (fields: Partial<EntityCardAction>) =>
  ({
    mode: "offer",
    status: "pending",
    resolution: null,
    actions: ["turn_on", "turn_off", "skip", "delete"],
    ...fields,
  }) as EntityCardAction

// The expected labels are joined in display order, which isn't the order of `actions`: `turn_on`
// is stored first but shown last. The default card allows `delete` and `turn_off` too, yet an
// offer shows neither.
test.for<[Partial<EntityCardAction>, string]>([
  [{}, "Skip, Turn on"],
  [{ actions: ["turn_on"] }, "Turn on"],
  [{ mode: "existing" }, "Delete, Turn on"],
  [{ mode: "existing", enabled: true }, "Delete, Pause"],
])("The buttons of %o", ([fields, labels]) => {
  expect(
    automationCardButtons(card(fields))
      .map(({ label }) => label)
      .join(", "),
  ).toBe(labels)
})

// The local resolution is "paused" in each row, so only the first row, which is still pending, may
// show it.
test.for<[Partial<EntityCardAction>, string]>([
  [{}, "Paused"],
  [{ status: "completed", resolution: "deleted" }, "Deleted"],
  [{ status: "dismissed" }, "Dismissed"],
  [{ status: "completed" }, "Turned on"],
  [{ status: "completed", mode: "existing" }, "Done"],
])("A local resolution counts only while the stored card is pending: %o", ([fields, text]) => {
  expect(automationCardStatusText(card(fields), "paused")).toBe(text)
})

test.for([
  [true, 2, "Needs reconnecting"],
  [false, 1, "1 tool needs approval"],
  [false, 3, "3 tools need approval"],
  [false, 0, "Connected"],
] as const)("A connector's state: %s, %d", ([needsReauth, needsApprovalTools, text]) => {
  expect(connectorStateText({ id: "gmail", connected: true, needsReauth, needsApprovalTools })).toBe(text)
})

test("The note on connectors that are left out agrees with their number", () => {
  expect([[], ["Notion"], ["Notion", "Gmail"]].map(leftOutConnectorsNote)).toEqual([
    null,
    "Turning this on leaves out Notion, which needs reconnecting.",
    "Turning this on leaves out Notion, Gmail, which need reconnecting.",
  ])
})

const run = (fields: Partial<RunRetryAction>) => ({ kind: "retry", status: "pending", ...fields }) as RunRetryAction
/**
 * `hasIdentity` is missing here because the test sets it to true before it spreads a row's facts,
 * which lets the second row turn it off.
 */
const IDLE = { connected: false, statusUnconfirmed: false, reconnectPending: false, retried: false, inFlight: false }

// An unconfirmed status blocks only reconnecting, so the same fact leaves the first row enabled
// and disables the fourth. In the last row the connector is connected but the reconnect is still
// pending, so the button stays a reconnect button.
test.for<[Partial<RunRetryAction>, Partial<RunRetryFacts>, reconnecting: boolean, disabled: boolean]>([
  [{}, { statusUnconfirmed: true }, false, false],
  [{}, { hasIdentity: false }, false, true],
  [{ status: "dismissed" }, {}, false, true],
  [{ kind: "reconnect" }, { statusUnconfirmed: true }, true, true],
  [{ kind: "reconnect" }, { connected: true }, false, false],
  [{ kind: "reconnect" }, { connected: true, reconnectPending: true }, true, false],
])("The retry button of %o with %o", ([fields, facts, reconnecting, disabled]) => {
  expect(runRetryButtonState(run(fields), { ...IDLE, hasIdentity: true, ...facts })).toEqual({ reconnecting, disabled })
})

// A `tool` outranks the title: "Couldn't finish" alone would give `attempts_exhausted`. A title
// that isn't in the table gives no code rather than a wrong one.
test.for<[Partial<RunRetryAction>, string | undefined]>([
  [{ tool: "create_note", title: "Couldn't finish" }, "needs_approval"],
  [{ title: "Ran out of time" }, "generation_failed"],
  [{ title: "Something new" }, undefined],
])("The failure code of %o", ([fields, code]) => {
  expect(runRetryFailureCode(run(fields))).toBe(code)
})
