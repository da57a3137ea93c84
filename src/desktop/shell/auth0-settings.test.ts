import { expect, test } from "vitest"
import {
  evaluateAuth0ConfigValidity,
  isAuth0ConfigValid,
  resolveShippableAuthDomain,
  UNCONFIGURED_AUTH_DOMAIN,
} from "./auth0-settings.ts"
import { desktopConfig } from "./desktop-config.ts"

const refused = { ok: false, reason: expect.stringMatching(/is not a bare hostname \(got a malformed value\)$/) }

test.each([
  [" ID.Orvo.Test ", { ok: true, value: "id.orvo.test" }],
  ["  ", { ok: true, value: "" }],
  ["https://id.orvo.test", refused],
  ["id.orvo.test:8443", refused],
  ["id.orvo.test; script-src *", refused],
])("the domain setting %j", (raw, resolution) => expect(resolveShippableAuthDomain(raw)).toEqual(resolution))

test("the local build can sign in", () => expect(isAuth0ConfigValid(desktopConfig)).toBe(true))

test("lists the missing settings; a malformed domain also makes sign-in impossible", () => {
  const noDomain = { ...desktopConfig, auth0Domain: UNCONFIGURED_AUTH_DOMAIN }
  const nothing = { ...noDomain, auth0ClientId: " ", auth0Audience: "MISSING_AUTH0_AUDIENCE" }
  expect(evaluateAuth0ConfigValidity(nothing, null).missing).toEqual(["domain", "client-id", "audience"])
  expect(evaluateAuth0ConfigValidity(noDomain, "why")).toEqual({ missing: [], malformedDomainReason: "why" })
  expect(isAuth0ConfigValid(noDomain)).toBe(false)
})
