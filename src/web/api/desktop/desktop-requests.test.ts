/*
 * Checks how the desktop request schemas treat values that they don't know or can't accept.
 * Unknown descriptive values fall back to null or a default, while a text that is too long or
 * fields that contradict each other are refused with a message.
 */
import { expect, test } from "vitest"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { ChatNoticeAuditBody, ConsentAuditBody } from "./ingestion.ts"
import { PerMeetingOverrideInput } from "./per-meeting-override.ts"
import { DesktopCallResolveRequest, DesktopSessionCreateRequest } from "./recording-session-wire.ts"

test("unknown values from a newer desktop app don't end its session", () => {
  const body = { platform: "skype", captureMode: "local", osVersion: "14.2.1", cpuArch: "arm (64)" }
  // "skype" and "arm (64)" become null and the other fields pass unchanged. `toStrictEqual` also
  // fails on an extra key that holds undefined, which `toEqual` would overlook.
  expect(readAs(DesktopSessionCreateRequest, body)).toStrictEqual({ ...body, platform: null, cpuArch: null })
  const call = { meetingLink: null, recallTitle: null, zoomTitle: null, zoomTitleReadOutcome: "new", platform: "zoom" }
  // A missing context and the unknown context "new" must both end as "detection".
  const resolved = { ...call, zoomTitleReadOutcome: null, context: "detection" }
  expect(readAs(DesktopCallResolveRequest, call)).toEqual(resolved)
  expect(readAs(DesktopCallResolveRequest, { ...call, context: "new" })).toEqual(resolved)
})

const audit = { id: "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a01", timestamp: "2026-03-02T09:00:00.000Z" }

// The title is one character over its limit of 512.
test.each([
  [
    "meetingTitle must be a string of at most 512 characters",
    DesktopSessionCreateRequest,
    { meetingTitle: "x".repeat(513) },
  ],
  [
    'a revoke-only source must pair with action "revoked"',
    ConsentAuditBody,
    { ...audit, action: "granted", source: "suspend", disclosureTextVersion: "1" },
  ],
  [
    'failureReason must be non-null if and only if outcome is "failed"',
    ChatNoticeAuditBody,
    { ...audit, platform: "zoom", outcome: "failed", failureReason: null, noticeTextVersion: "1" },
  ],
])("refuses with: %s", (message, schema, body) => {
  expect(readAs(schema, body)).toContain(message)
})

test("a choice without a scope is for one occurrence; one for a series needs the series", () => {
  const choice = { calendarEventId: "e", mode: "notetaker" }
  expect(accepts(PerMeetingOverrideInput, choice)).toBe(true)
  // The scope alone is refused because nothing names the series; adding seriesId on the next line
  // makes it valid.
  expect(accepts(PerMeetingOverrideInput, { ...choice, scope: "series" })).toBe(false)
  expect(accepts(PerMeetingOverrideInput, { ...choice, scope: "series", seriesId: "s" })).toBe(true)
})
