import { Effect } from "effect"
import { expect, test } from "vitest"
import { serve } from "#local/backend/serving.ts"
import { ApiClient } from "../client/api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { holdsIntegration } from "./calendar-integration.ts"
import { ConnectionFailed, WatchSetupFailed } from "./google-oauth-errors.ts"
import { GoogleOAuthGroup } from "./google-oauth-group.ts"
import { GoogleOAuthCompleteInput, GoogleOAuthStatus } from "./google-oauth.ts"
import { classifyMicrosoftConsentError, microsoftDenialKind } from "./microsoft-denial.ts"
import { MicrosoftOAuthCompleteInput, MicrosoftOAuthStatus } from "./microsoft-oauth.ts"

test.each([
  [
    "a watch that wasn't set up, although its status is 207",
    new WatchSetupFailed({ message: "m", grantedScopes: ["s"] }),
  ],
  [
    "the calendar's own ConnectionFailed, which data sources have too",
    new ConnectionFailed({ message: "m", grantRejected: true }),
  ],
])("a Google import fails with %s", async (_, error) => {
  const handlers = serve(GoogleOAuthGroup, () => ({ importGoogleOAuthFromAuth0: () => Effect.fail(error) }))
  await connectToLocalBackend({ handlers: [handlers] })
  await expect(ApiClient.mutation(GoogleOAuthGroup, "importGoogleOAuthFromAuth0")()).rejects.toEqual(error)
})

test("the status of an older backend reads with the defaults", () => {
  const status = { connected: false, grantedScopes: [] }
  const approval = { state: "none", requestedAt: null, approvedAt: null }
  expect(readAs(GoogleOAuthStatus, status)).toMatchObject({ needsReauth: false })
  expect(readAs(MicrosoftOAuthStatus, { ...status, needsReauth: false, accountEmail: null, approval })).toMatchObject({
    attempt: null,
  })
})

test.each([
  [0, true, false],
  [512, true, true],
  [513, false, true],
])("a code of %i characters: Google %s, Microsoft %s", (length, google, microsoft) => {
  const input = { code: "c".repeat(length), state: "s", codeVerifier: "v".repeat(43) }
  expect([accepts(GoogleOAuthCompleteInput, input), accepts(MicrosoftOAuthCompleteInput, input)]).toEqual([
    google,
    microsoft,
  ])
})

test.each([
  [true, ["a"], true],
  [true, ["a", "c"], false],
  [true, [], false],
  [false, ["a"], false],
])("connected %s with a and b granted holds %j: %s", (connected, scopes, holds) => {
  expect(holdsIntegration({ connected, grantedScopes: ["a", "b"] }, { name: "calendar", scopes })).toBe(holds)
})

test.each([
  ["access_denied", null, "approval_unclear", null],
  ["access_denied", "AADSTS65004: declined", "approval_unclear", "approval_unclear"],
  ["access_denied", "AADSTS650040, then AADSTS65001", "other", "other"],
  ["temporarily_unavailable", "AADSTS90094", "admin_required", "admin_required"],
  ["temporarily_unavailable", "Try again", "unavailable", null],
  ["consent_required", null, "admin_required", null],
  ["interaction_required", "AADSTS90095", "admin_required", null],
])("%s with %j is %s on a connect and %s on a sign-in", (error, description, onConnect, onSignIn) => {
  expect([classifyMicrosoftConsentError(error, description), microsoftDenialKind(error, description)]).toEqual([
    onConnect,
    onSignIn,
  ])
})
