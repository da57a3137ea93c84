/*
 * Checks the wording that an approval card shows: its headline, the line that takes the place of
 * its buttons, and the preview of the arguments. The table rows hold only the fields that differ
 * from the request the fixture builds, so each row reads as the condition that leads to its text.
 * The preview cases pass values straight to the formatter and compare the whole string, line
 * breaks and escapes included.
 */
import { expect, test } from "vitest"
import type { ApprovalRequestAction } from "#web/api/actions/action-records.ts"
import { approvalRequest } from "../cards.fixture.ts"
import { approvalHeadline, type ApprovalOutcome, approvalOutcomeLine } from "./approval-rules.ts"
import { formatRequestArguments } from "./format-request-arguments.ts"

test.for([
  [{}, "Orvo wants to add a note in HubSpot"],
  [{ nativeName: "create_note" }, "Orvo wants to add a note"],
  [{ kind: "native" }, "Orvo wants to add a note"],
  [{ action: "mail \u200bada" }, String.raw`Orvo wants to mail \u200bada in HubSpot`],
] as const)("The headline of %o", ([fields, headline]) => {
  expect(approvalHeadline(approvalRequest(fields))).toBe(headline)
})

/**
 * With both a status and a resolution on the request, the line comes from the record alone and
 * needs no answer to a decision.
 */
const RAN = { status: "completed", resolution: "run" } as const
const BLOCKED = { status: "completed", resolution: "blocked" } as const
const SETTINGS = "Settings → Connectors → HubSpot"
/**
 * The backend's answer to a skip, passed beside a request that has no recorded outcome of its own.
 */
const SKIPPED = {
  kind: "resolved",
  decision: "skip",
  resolution: "skip",
  blockedReason: null,
  missingCapability: null,
} as const

// The third field is the answer to a decision. "Allowed once" is expected although that answer is
// stale, because a recorded outcome goes first.
test.for<[string | null, Partial<ApprovalRequestAction>, ApprovalOutcome?]>([
  [null, {}],
  ["Always allowed", RAN],
  ["Allowed once", { ...RAN, decision: "allow_once" }, { kind: "stale" }],
  ["Your settings changed. Skipped", { status: "completed", resolution: "skip", resolvedBy: "policy_change" }],
  [`Not run: blocked in ${SETTINGS}`, { ...BLOCKED, blockedReason: "policy_off" }],
  ["Not run: blocked", { ...BLOCKED, blockedReason: "policy_absent" }],
  [
    `Not run: HubSpot needs a permission you have not granted yet. Enable it in ${SETTINGS}`,
    { ...BLOCKED, blockedReason: "capability_missing" },
  ],
  [
    `Not run: HubSpot needs its editing permission, which you have not granted yet. Enable it in ${SETTINGS}`,
    { ...BLOCKED, blockedReason: "capability_missing", missingCapability: { key: "editing", guidance: "" } },
  ],
  ["Save confirmed", { ...RAN, kind: "native" }],
  ["Not saved", { kind: "native" }, SKIPPED],
  ["Skipped", { status: "dismissed" }, SKIPPED],
  ["This prompt is no longer pending", {}, { kind: "stale" }],
  ["Not run: you sent a new message", { status: "dismissed" }],
  ["Not saved: you sent a new message", { status: "dismissed", kind: "native" }],
  ["Answered", { status: "completed" }],
])("The outcome line: %s", ([line, fields, outcome]) => {
  expect(approvalOutcomeLine(approvalRequest(fields), outcome)).toBe(line)
})

const x = (count: number) => "x".repeat(count)

// The limits count the opening quote of the JSON too: 499 of the 600 x fit into 500. In the last
// row the quote and 1998 x take 1999 units, so unit 2000 would be half an emoji and is dropped.
test.for([
  ["null", null, "null"],
  ["an empty object", {}, "{}"],
  ["a list", [1], "[\n  1\n]"],
  ["a long argument", { a: x(600), b: { c: [1] } }, `{\n  "a": "${x(499)}… (truncated),\n  "b": {"c":[1]}\n}`],
  ["a reversed address", { to: "ada@\u202eelpmaxe" }, `{\n  "to": "ada@\\u202eelpmaxe"\n}`],
  ["hidden text", "ok\u{e0068}\u200b", String.raw`"ok\udb40\udc68\u200b"`],
  ["an emoji sequence", "❤️\u200d🔥", `"❤️\u200d🔥"`],
  ["a cut within a surrogate pair", `${x(1998)}😀`, `"${x(1998)}… (truncated)`],
] as const)("The preview of %s", ([, value, text]) => {
  expect(formatRequestArguments(value)).toBe(text)
})

test("The preview of many arguments is cut as a whole", () => {
  // Each value is 492 characters with its quotes, below its own limit of 500, so only the limit of
  // 2000 on the whole text can cut here.
  const text = formatRequestArguments({ a: x(490), b: x(490), c: x(490), d: x(490), e: x(490) })
  expect(text.slice(2000)).toBe("… (truncated)")
})
