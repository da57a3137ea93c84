import { expect, test } from "vitest"
import { AUTH_ERROR_COPY as COPY, denialCopy, type DenialContext } from "./denial-copy.ts"

const WEB: DenialContext = { surface: "web_tab", outlookCalendarRequested: false }
const DESKTOP: DenialContext = { ...WEB, surface: "desktop" }

test.each([
  [
    "provider_unavailable",
    "anything",
    WEB,
    "That sign-in option isn't available right now. Please sign in with Google.",
  ],
  ["access_denied", "AADSTS65001", WEB, COPY.approval_unclear],
  ["access_denied", "AADSTS65001", { ...WEB, outlookCalendarRequested: true }, COPY.organization_approval_outlook],
  ["interaction_required", "AADSTS65001", WEB, COPY.interaction_required],
  ["access_denied", "", WEB, COPY.cancelled],
  ["access_denied", "Blocked by Policy", WEB, COPY.policy_blocked],
  ["access_denied", "Not today", WEB, "Not today"],
  ["server_error", "Try later", WEB, "server_error: Try later"],
  ["server_error", "Try later", DESKTOP, "Try later"],
  ["server_error", null, DESKTOP, COPY.fallback],
])("%s with %j in %j", (error, description, context, copy) => {
  expect(denialCopy(error, description, context).copy).toBe(copy)
})
