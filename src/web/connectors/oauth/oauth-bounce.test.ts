// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { configurePage, recordConsole } from "#testing/page.ts"
import { followOAuthBounce, originFromState, resolveOAuthBounce } from "./oauth-bounce.ts"

/**
 * The two callback routes differ on purpose, so the resulting address shows which one was used.
 */
const bounceOf = (encodedOrigin: string) =>
  resolveOAuthBounce({
    encodedOrigin,
    currentOrigin: "https://app.orvo.example",
    callbackRoute: "auth/chat/callback",
    desktopCallbackRoute: "auth/chat/slack/callback",
    forwardParams: new URLSearchParams({ code: "c" }),
    logLabel: "test",
  })

// Near misses make up most of the refusals: plain http, an added port, a hyphen where the domain
// has its dot, and the allowed host as a mere prefix or path of another one.
test.each([
  ["", { kind: "same-origin" }],
  ["https://app.orvo.example", { kind: "same-origin" }],
  ["orvo://desktop", { url: "orvo://auth/chat/slack/callback?code=c", isDesktop: true }],
  [
    "https://pr-7.dev.orvo.example",
    { url: "https://pr-7.dev.orvo.example/auth/chat/callback?code=c", isDesktop: false },
  ],
  ["https://local.app.orvo.example", { kind: "bounce" }],
  ["http://dev.orvo.example", { kind: "reject" }],
  ["https://dev.orvo.example:8443", { kind: "reject" }],
  ["https://dev.orvo-example", { kind: "reject" }],
  ["https://dev.orvo.example.evil.test", { kind: "reject" }],
  ["https://evil.test/.dev.orvo.example", { kind: "reject" }],
  ["javascript:alert(1)", { kind: "reject" }],
])("a flow that began at %j", (origin, expected) => {
  configurePage({ APP_DOMAIN: "orvo.example" })
  recordConsole("warn")
  // Partial matching lets a row name only the fields it cares about.
  expect(bounceOf(originFromState(`id:${Buffer.from(origin).toString("base64url")}`))).toMatchObject(expected)
})

test("a state that can't be decoded names no origin, and without an app domain no other origin is followed", () => {
  const warnings = recordConsole("warn")
  // "id" has no second part, and "%%%" makes the base64 decoding throw; both end as the empty
  // origin.
  expect(["id", "id:%%%"].map(originFromState)).toEqual(["", ""])
  expect(bounceOf("https://dev.orvo.example")).toEqual({ kind: "reject" })
  // With no domain set, the pattern matches only an empty origin, so the https address fails. The
  // second has a refused scheme, and "?" doesn't parse without a base.
  expect(["https://dev.orvo.example/x", "javascript:1", "?"].some((url) => followOAuthBounce({ url }, "test"))).toBe(
    false,
  )
  // One warning from the rejected bounce and three from the addresses that weren't followed;
  // undecodable states give none.
  expect(warnings).toHaveLength(4)
})
