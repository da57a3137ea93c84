import { createHash } from "node:crypto"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeOpenResponse, makeScriptedFetch, type Reply } from "../../common/fetch.fixture.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeAuth0NativeProvider } from "./auth0-native-provider.ts"
import { buildGrantRequest } from "./grant-transport.ts"

const setUp = (...replies: Array<Reply>) => {
  const runtime = makeTestRuntime()
  const { fetch, sent } = makeScriptedFetch(...replies)
  const config = { domain: "id.test", clientId: "c", audience: "a", redirectUri: "r", appOrigin: "https://app.test//" }
  return { ...runtime, sent, provider: makeAuth0NativeProvider({ ...config, fetch }, runtime.now) }
}
const refusal = (error: string) => Response.json({ error }, { status: 400 })

test("the start URL carries the state and the verifier's digest, never the verifier", () => {
  const { authorizeUrl, state, verifier } = setUp().provider.beginAuthorization("microsoft", "Calendars.Read")
  const challenge = createHash("sha256").update(verifier).digest("base64url")
  expect(authorizeUrl).toBe(
    `https://app.test/api/v1/auth/desktop/start?state=${state}&code_challenge=${challenge}&provider=microsoft&connection_scope=Calendars.Read`,
  )
  expect(`${state} ${verifier}`).toMatch(/^([\w-]{43}) (?!\1)[\w-]{43}$/)
})

test("a refresh is a form, and its token lasts five minutes or what the answer says, but at least one", async () => {
  const lives = [{}, { expires_in: 600 }, { expires_in: 0 }]
  const { now, provider, run, sent } = setUp(...lives.map((life) => Response.json({ access_token: "t", ...life })))
  for (const expiresInMs of [300_000, 600_000, 60_000]) {
    expect(await run(provider.refresh("r 1"))).toEqual({ access: "t", expiresAt: now() + expiresInMs })
  }
  expect(sent.slice(0, 1)).toMatchObject([
    { url: "https://id.test/oauth/token", body: "grant_type=refresh_token&client_id=c&refresh_token=r+1&audience=a" },
  ])
})

const http = { verdict: "transient", cause: "http_error", httpStatus: 400 }
const malformed = { verdict: "transient", cause: "malformed", httpStatus: 200 }
const exhausted = new Error("failed", { cause: new Error("net::ERR_INSUFFICIENT_RESOURCES") })

test.each<[string, Reply, object, object]>([
  ["a spent grant", refusal("invalid_grant"), { ...http, verdict: "terminal", errorCode: "invalid_grant" }, {}],
  ["a known code", refusal("missing_refresh_token"), { ...http, errorCode: "missing_refresh_token" }, {}],
  ["an unknown code", refusal("busy"), { ...http, errorCode: "unrecognized" }, { errorCode: "busy" }],
  [
    "a proxy's page",
    new Response(` <p>\n ${"x".repeat(300)}`, { status: 403 }),
    { ...http, httpStatus: 403 },
    { bodyExcerpt: `<p> ${"x".repeat(196)}` },
  ],
  ["a body beyond 64 KiB", Response.json({ access_token: "t".repeat(70_000) }), malformed, {}],
  ["a body that never ends", makeOpenResponse().response, malformed, {}],
  ["no answer", "hang", { verdict: "transient", cause: "timeout" }, {}],
  [
    "a transport failure",
    exhausted,
    { verdict: "transient", cause: "network", errorCode: "ERR_INSUFFICIENT_RESOURCES" },
    {},
  ],
  [
    "a transport failure with a code",
    Object.assign(new Error("failed", { cause: exhausted }), { code: "EPIPE" }),
    { verdict: "transient", cause: "network", errorCode: "EPIPE" },
    {},
  ],
])("an exchange fails because of %s", async (_, reply, expected, annotations) => {
  const { advance, logs, provider, run, sent } = setUp(reply)
  const failure = run(Effect.flip(provider.exchangeCode("code", "verifier")))
  await advance(15_000)
  const { cause, errorCode, httpStatus, verdict } = await failure
  expect({ cause, errorCode, httpStatus, verdict }).toEqual(expected)
  expect(logs).toMatchObject([{ message: "auth.token.exchange.failure", annotations }])
  expect(sent[0]?.signal?.aborted).toBe(true)
})

test.each<[Reply, string]>([
  ["hang", "timeout"],
  [refusal("no"), "http_error"],
])("a revocation runs in the background, and its failure is only logged (%#)", async (reply, cause) => {
  const { advance, logs, provider, run } = setUp(reply)
  await run(provider.revoke("r1"))
  await advance(15_000)
  expect(logs).toMatchObject([{ message: "auth.token.revoke.failure", annotations: { cause } }])
})

test("a request for Electron's network stack has no content length and bypasses the app's own handlers", () => {
  const { init, url } = buildGrantRequest(new URL("https://id.test/a"), { headers: { "Content-Length": "1", a: "b" } })
  expect([url, [...init.headers], init.bypassCustomProtocolHandlers]).toEqual(["https://id.test/a", [["a", "b"]], true])
})
