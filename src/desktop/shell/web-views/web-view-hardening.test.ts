/*
 * Checks the rules that start-up hardening installs on the app's sessions. `makeSession` stands in
 * for a session and keeps each rule it is handed, so the tests can call the rules directly.
 * `setUp` registers the hardening with a packaged build's settings, and collects error boxes and
 * exits in `ending`. The fake app is ready at once, so the rules are in place when `setUp`
 * returns.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeCertificate } from "#local/backend/network/certificate.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import type { WebViewSession } from "../../platform/web-view-session.ts"
import { normalizeAuthDomain } from "../auth0-settings.ts"
import { makeNetworkRecovery } from "./network-recovery.ts"
import type { RendererHardeningInput } from "./renderer-hardening.ts"
import { registerReadyHardening } from "./web-view-hardening.ts"

/**
 * It has a user name and password, so that the last test can tell the stored value from the logged
 * one.
 */
const PROXY = "PROXY jo:pw@proxy.example:80"
const development = makeCertificate("local.example")

/**
 * Taken from the session interface, so a changed rule signature breaks these tests at compile
 * time.
 */
type Rule<Name extends "acceptCertificates" | "decidePermissions"> = Parameters<WebViewSession[Name]>[0]

/** A session that records the rules that it is given. */
const makeSession = () => {
  const rules: {
    isGranted?: Rule<"decidePermissions">
    isAccepted?: Rule<"acceptCertificates">
    requestHeaders?: unknown
  } = {}
  const session: WebViewSession = {
    serveScheme: () => {},
    rewriteResponseHeaders: () => {},
    // The rewrite runs at once on a request from the app's own scheme, and its result is kept
    // beside the URL pattern.
    rewriteRequestHeaders: (pattern, rewrite) =>
      (rules.requestHeaders = [pattern, rewrite({ origin: "orvo://desktop" })]),
    decidePermissions: (rule) => (rules.isGranted = rule),
    acceptCertificates: (rule) => (rules.isAccepted = rule),
    fetch: () => Promise.reject(new Error("not asked for")),
    resolveProxy: async () => PROXY,
    closeAllConnections: async () => {},
    clearHostResolverCache: async () => {},
  }
  return { ...session, rules }
}

const setUp = (changes: Partial<RendererHardeningInput> = {}) => {
  const runtime = makeTestRuntime()
  const sessions = { default: makeSession(), overlay: makeSession(), mainApi: makeSession() }
  const ending: Array<string> = []
  const hardening = registerReadyHardening({
    ...runtime,
    app: { once: (_ready, listener) => listener(), exit: (code) => ending.push(`exit ${code}`) },
    sessions,
    network: makeNetworkRecovery({
      sessions,
      grantsSettled: Effect.void,
      monotonicNow: runtime.now,
      runFork: runtime.runFork,
    }),
    config: {
      apiBaseUrl: "https://app.example/api",
      auth0Domain: normalizeAuthDomain("id.example"),
      auth0DomainCoercionReason: null,
      auth0ClientId: "client",
      auth0Audience: "audience",
      fallbackOrigin: "https://local.example",
      isPackagedBuild: true,
      ...changes,
    },
    webAppFolder: "/nowhere",
    overlayFolder: "/nowhere",
    developmentCertificate: development.fingerprint,
    respondWithFile: () => Promise.reject(new Error("not asked for")),
    showErrorBox: (title) => ending.push(title),
  })
  return { ...runtime, ...hardening, sessions, ending }
}

// The first row is the only grant, and every other row changes one thing about it: the permission,
// the frame's depth, its address or the session. A frame without an address is refused as well.
test.each([
  ["default", "media", "orvo://desktop/home", true, true],
  ["default", "notifications", "orvo://desktop/home", true, false],
  ["default", "media", "orvo://desktop/home", false, false],
  ["default", "media", "https://app.example/", true, false],
  ["default", "media", "", true, false],
  ["overlay", "media", "orvo://desktop/home", true, false],
] as const)(
  "%s session: %s for %j, top frame %s, is granted: %s",
  (name, permission, frameUrl, isTopFrame, granted) => {
    expect(setUp().sessions[name].rules.isGranted?.({ permission, frameUrl, isTopFrame })).toBe(granted)
  },
)

test("the messenger is told that it runs on the web app", () => {
  expect(setUp().sessions.default.rules.requestHeaders).toEqual([
    "https://*.intercom.io/*",
    { Origin: "https://app.orvo.test", Referer: "https://app.orvo.test/" },
  ])
})

test("only a development build accepts the development certificate, and only from its host", () => {
  expect(setUp().sessions.default.rules.isAccepted).toBeUndefined()
  const { sessions } = setUp({ isPackagedBuild: false })
  // It has the same host name but its own key, so accepting it would mean that only the name was
  // compared.
  const other = makeCertificate("local.example")
  // Both the pages' session and the backend client's connect to the development host, so both need
  // the rule.
  for (const { rules } of [sessions.default, sessions.mainApi]) {
    expect(rules.isAccepted?.("local.example", development.certificate)).toBe(true)
    expect(rules.isAccepted?.("local.example", other.certificate)).toBe(false)
    expect(rules.isAccepted?.("app.example", development.certificate)).toBe(false)
  }
})

test("a packaged build that can't sign users in says so and exits", () => {
  const { ending, logged, sessions } = setUp({ auth0ClientId: "", auth0Audience: "" })
  expect(ending).toEqual(["Orvo cannot start", "exit 1"])
  // The missing settings are joined into one string, and a domain that isn't malformed gives an
  // empty reason.
  expect(logged("fatal")).toMatchObject([{ annotations: { missing: "client-id,audience", malformedDomainReason: "" } }])
  // Registration has to stop after the exit, so no permission rule was installed.
  expect(sessions.default.rules.isGranted).toBeUndefined()
})

test("the proxy is kept for the support archive, and logged without its password", async () => {
  const { advance, logs, recordedProxy } = setUp()
  // The lookup is asynchronous, so a placeholder is returned until it answers; `advance(0)` lets
  // it finish.
  expect(recordedProxy()).toBe("(unknown)")
  await advance(0)
  expect(recordedProxy()).toBe(PROXY)
  // Only the credentials are replaced, so the log still shows the proxy's host and port. The
  // looked-up host is that of `apiBaseUrl`.
  expect(logs).toMatchObject([{ annotations: { proxy: "PROXY <redacted>@proxy.example:80", host: "app.example" } }])
})
