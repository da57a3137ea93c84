import { expect, test } from "vitest"
import { integrationErrorReason } from "./integration-error-reason.ts"

test.each([
  ["Access DENIED: missing scope", "scope_denied"],
  ["access_denied", "user_denied"],
  ["Unexpected request timeout", "network_error"],
  ["Something else", "unknown"],
])("%s counts as %s", (text, reason) => {
  expect(integrationErrorReason(text)).toBe(reason)
})
