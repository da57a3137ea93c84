// @vitest-environment happy-dom
import { Cause, Effect, Exit, Logger } from "effect"
import { describe, expect, onTestFinished, test, vi } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { getAnalytics, registerAnalytics } from "#web/base/analytics/analytics.ts"
import { signInWith } from "#testing/auth-adapter.ts"
import { currentUserSession, setCurrentUserSession } from "#web/base/auth/user-session.ts"
import { configurePage, installDesktop } from "#testing/page.ts"
import { UserAuthGroup } from "../account/user-auth-group.ts"
import { ApiClient } from "./api-client.ts"
import { replaceBaseUrl } from "./base-url.ts"
import { getForceUpgradeDetails, isForceUpgradeRaised, onForceUpgrade } from "./force-upgrade.ts"
import {
  authenticatedHttpClient,
  optionalAuthHttpClient,
  publicHttpClient,
  uncorrelatedHttpClient,
} from "./http-clients.ts"
import { keepaliveRequest } from "./keepalive-request.ts"
import { answer, connectToScript, dropConnection, type ScriptedRequest } from "#testing/scripted-server.ts"

const ownHeaders = ({ headers }: ScriptedRequest) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => /^(x-|authorization|b3|traceparent)/.test(name)))

const correlate = () => {
  const headers = { "X-Amplitude-Session-Id": "7", "X-Amplitude-Device-Id": "device" }
  onTestFinished(registerAnalytics({ ...getAnalytics(), getCorrelationHeaders: () => headers }))
}

const bearer = { authorization: "Bearer token" }
const correlation = { "x-amplitude-session-id": "7", "x-amplitude-device-id": "device" }
const identity = {
  "x-client-version": "4.5.6",
  "x-accept-source-types":
    "url,thread,document,workspace,call,memory_entity,memory_relationship,memory_pattern,connector,skill,artifact",
}

test.each([
  ["authenticated", authenticatedHttpClient, { ...identity, ...correlation, ...bearer }],
  ["public", publicHttpClient, { ...identity, ...correlation }],
  ["optional", optionalAuthHttpClient, { ...identity, ...bearer }],
  ["uncorrelated", uncorrelatedHttpClient, identity],
])("the %s client sends exactly its headers, over the caller's", async (_, client, expected) => {
  const { requests } = await connectToScript(answer(204))
  configurePage({ APP_VERSION: "4.5.6" })
  correlate()
  await Effect.runPromise(client.get("/x", { headers: { "X-Client-Version": "the caller's" } }))
  expect(requests.map(ownHeaders)).toEqual([expected])
})

test("keeps an absolute URL, and without a base URL uses the page's own origin", async () => {
  const { origin, requests } = await connectToScript(answer(204))
  await Effect.runPromise(publicHttpClient.get(`${origin}/absolute`))
  expect(requests.map(({ url }) => url)).toEqual(["/absolute"])

  replaceBaseUrl("")
  const fetch = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response())
  onTestFinished(() => fetch.mockRestore())
  await Effect.runPromise(publicHttpClient.get("/api/v1/threads"))
  expect(String(fetch.mock.calls[0]![0])).toBe(`${location.origin}/api/v1/threads`)
})

test("only the desktop app uses the HTTP cache", async () => {
  const fetch = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response())
  onTestFinished(() => fetch.mockRestore())
  await Effect.runPromise(publicHttpClient.get("/x"))
  installDesktop()
  await Effect.runPromise(publicHttpClient.get("/x"))
  expect(fetch.mock.calls.map(([, options]) => options?.cache)).toEqual(["no-store", undefined])
})

test("asks for the token on every request, and sends nothing without one", async () => {
  const { requests } = await connectToScript(answer(204))
  const tokens = [Effect.succeed("first"), Effect.succeed("second"), Effect.die(new Error("No token"))]
  signInWith("", { getAccessToken: () => tokens.shift()! })
  const request = authenticatedHttpClient.get("/x")
  await Effect.runPromise(Effect.andThen(request, request))
  const exit = await Effect.runPromiseExit(request)
  expect(Exit.isFailure(exit) && Cause.hasDies(exit.cause)).toBe(true)
  expect(requests.map(({ headers }) => headers.authorization)).toEqual(["Bearer first", "Bearer second"])
})

test.each([
  ["is repeated once with a new token", "new", ["Bearer old", "Bearer new"], 204, 0],
  ["is final without a new token", "old", ["Bearer old"], 401, 0],
  ["has the user checked if the new token is refused too", "other", ["Bearer old", "Bearer other"], 401, 1],
])("a refused request %s", async (_, renewed, sent, status, checks) => {
  const { requests } = await connectToScript((request) =>
    answer(request.headers.authorization === "Bearer new" ? 204 : 401)(request),
  )
  signInWith("", { getAccessToken: (refused) => Effect.succeed(refused === "old" ? renewed : "old") })
  const recheck = vi.fn<() => void>()
  setCurrentUserSession({ ...currentUserSession(), recheck })
  onTestFinished(() => setCurrentUserSession(undefined))
  expect((await Effect.runPromise(authenticatedHttpClient.get("/x"))).status).toBe(status)
  expect(requests.map(({ headers }) => headers.authorization)).toEqual(sent)
  expect(recheck).toHaveBeenCalledTimes(checks)
})

test.each([
  ["is signed out", { isAuthenticated: () => Effect.succeed(false) }],
  ["can't be asked for", { isAuthenticated: () => Effect.die("broken") }],
  ["gets no token", { getAccessToken: () => Effect.die("broken") }],
])("a visitor who %s goes without a bearer", async (_, adapter) => {
  const { requests } = await connectToScript(answer(204))
  signInWith("token", adapter)
  await Effect.runPromise(optionalAuthHttpClient.get("/x"))
  expect(requests.map(({ headers }) => headers.authorization)).toEqual([undefined])
})

describe("a 426", () => {
  const refusal = { _tag: "UpgradeRequired", minimumVersion: "2.0.0", updateUrl: "ftp://files.example", message: "Old" }
  const getMe = Effect.flip(ApiClient.call(UserAuthGroup, "getMe"))

  test("raises the forced upgrade once in the desktop app, and still reaches each caller", async () => {
    const versions = ["2.0.0", "3.0.0"]
    await connectToScript((request) => answer(426, { ...refusal, minimumVersion: versions.shift() })(request))
    installDesktop()
    const events = recordAnalytics()
    const listener = vi.fn<(details: unknown) => void>()
    onTestFinished(onForceUpgrade(listener))

    expect(await Effect.runPromise(Effect.all([getMe, getMe]))).toMatchObject([refusal, { minimumVersion: "3.0.0" }])
    const details = { appVersion: "1.2.3", minimumVersion: "2.0.0", message: "Old" }
    expect(getForceUpgradeDetails()).toEqual(details)
    expect(listener.mock.calls).toEqual([[details]])
    expect(events).toEqual([["desktop.version.rejected", { app_version: "1.2.3", minimum_version: "2.0.0" }]])
  })

  test.each(["", "<html>", { minimumVersion: 2 }])("with the body %j warns and raises with defaults", async (body) => {
    await connectToScript(answer(426, body))
    installDesktop()
    const logged: Array<unknown> = []
    const logger = Logger.layer([Logger.make(({ message }) => logged.push(message))])
    await Effect.runPromise(Effect.provide(publicHttpClient.get("/x"), logger))
    expect(getForceUpgradeDetails()).toEqual({ appVersion: "1.2.3", minimumVersion: "" })
    expect(logged).toEqual([
      ["Could not parse 426 upgrade body; raising force-upgrade with defaults", expect.anything()],
    ])
  })

  test("raises nothing in a browser", async () => {
    await connectToScript(answer(426, refusal))
    expect(await Effect.runPromise(getMe)).toMatchObject(refusal)
    expect(isForceUpgradeRaised()).toBe(false)
  })
})

describe("a keepalive request", () => {
  test("is sent at once, with the keepalive flag and the caller's token", async () => {
    const { requests } = await connectToScript(answer(204))
    installDesktop()
    correlate()
    const fetch = vi.spyOn(globalThis, "fetch")
    onTestFinished(() => fetch.mockRestore())
    const done = keepaliveRequest("DELETE", "/api/v1/threads/1", "kept")
    expect(fetch.mock.calls).toMatchObject([[expect.anything(), { method: "DELETE", keepalive: true }]])
    await done
    const versions = { "x-client-version": "1.2.3", "x-orvo-desktop-version": "1.2.3" }
    expect(requests.map(ownHeaders)).toEqual([{ ...correlation, ...versions, authorization: "Bearer kept" }])
  })

  test.each([
    ["404", answer(404), "done"],
    ["401", answer(401), "Keepalive DELETE /x failed with 401"],
    ["no answer", dropConnection, expect.not.stringMatching(/^done|^Keepalive/)],
  ])("ends on %s as it should", async (_, script, expected) => {
    await connectToScript(script)
    const ending = keepaliveRequest("DELETE", "/x", "kept").then(
      () => "done",
      (error: Error) => error.message,
    )
    expect(await ending).toEqual(expected)
  })
})
