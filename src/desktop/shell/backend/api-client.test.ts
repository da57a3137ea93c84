import { Effect } from "effect"
import { describe, expect, test } from "vitest"
import { NOT_READ, type ZoomIdentity } from "#contract/meetings/zoom-identity.ts"
import { makeOpenResponse, makeScriptedFetch, type Reply } from "../../common/fetch.fixture.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { accessTokenOf } from "../session/tokens.fixture.ts"
import { type ApiClient, type ApiClientDeps, makeApiClient } from "./api-client.ts"

const json = (body: unknown, status = 200) => Response.json(body, { status })
const me = () => json({ organizationId: "o1" })
const offline = () => new Error("offline")
const EVIDENCE = { zoomTitleReadOutcome: null, platform: null, context: "detection" } as const
const CHUNK = { text: "Hi", participantId: "p1", isFinal: true, utteranceId: "u1" }

const setUp = (replies: Array<Reply>, overrides: Partial<ApiClientDeps> = {}) => {
  const runtime = makeTestRuntime()
  const transport = makeScriptedFetch(...replies)
  const events: Array<unknown> = []
  const api = makeApiClient({
    baseUrl: "https://app.orvo.test/",
    appVersion: "1.2.3",
    recordingEnvironment: { osPlatform: "darwin", osVersion: "v".repeat(70) },
    fetch: transport.fetch,
    now: runtime.now,
    hasSession: () => true,
    currentUserId: () => null,
    getToken: () => "held",
    refreshToken: () => Effect.sync(() => (events.push("refresh"), "fresh")),
    onForceUpgrade: (details) => void events.push(details),
    onWedged: () => Effect.sync(() => void events.push("reset")),
    onServerUnreachableChanged: (unreachable) => void events.push(unreachable ? "unreachable" : "reachable"),
    ...overrides,
  })
  const failure = <A, E>(task: Effect.Effect<A, E>) => runtime.run(Effect.flip(task))
  return { ...runtime, ...transport, api, events, failure }
}

describe("requests", () => {
  test("carry the token and the version, and a content type only with a body", async () => {
    const { api, run, sent } = setUp([json({ meetings: [] }), json({})])
    expect(await run(api.getMeetingCallPreferences({ start: new Date(0), end: new Date(1000) }))).toEqual([])
    await run(api.endDesktopSession("a/b?c"))
    const headers = { authorization: "Bearer held", "x-client-version": "1.2.3", "x-orvo-desktop-version": "1.2.3" }
    expect(sent.map(({ body, headers, method, url }) => [method, url, headers, body])).toEqual([
      [
        "GET",
        "https://app.orvo.test/api/v1/call-bots/meeting-call-preferences?start=1970-01-01T00%3A00%3A00.000Z&end=1970-01-01T00%3A00%3A01.000Z",
        headers,
        undefined,
      ],
      [
        "POST",
        "https://app.orvo.test/api/v1/desktop/sessions/a%2Fb%3Fc/end",
        { ...headers, "content-type": "application/json" },
        "{}",
      ],
    ])
  })

  test("a meeting whose stored mode is newer than the app isn't recorded, and the others keep theirs", async () => {
    const { api, run } = setUp([
      json([
        { calendarEventId: "a", mode: "video_only" },
        { calendarEventId: "b", mode: "notetaker" },
      ]),
    ])
    const rows = await run(api.listPerMeetingOverrides())
    expect(rows.map(({ mode }) => mode)).toEqual(["do_not_record", "notetaker"])
  })

  const bodyOf = async (call: (api: ApiClient) => Effect.Effect<unknown, unknown>) => {
    const { api, run, sent } = setUp([json({})])
    await run(Effect.ignore(call(api)))
    return JSON.parse(String(sent[0]?.body)) as unknown
  }

  test("a session's texts are cut, and what is absent is null or left out", async () => {
    const input = { meetingTitle: "t".repeat(600), meetingLink: "l".repeat(3000), zoomIdentity: NOT_READ }
    expect(await bodyOf((api) => api.createDesktopSession(input))).toEqual({
      threadId: null,
      workspaceId: null,
      recallWindowId: null,
      meetingTitle: "t".repeat(512),
      meetingLink: "l".repeat(2048),
      recallSdkUploadId: null,
      zoomTitle: null,
      platform: null,
      calendarEventId: null,
      captureMode: null,
      captureWindowSource: null,
      osPlatform: "darwin",
      osVersion: "v".repeat(64),
      cpuArch: null,
      recordingSdkVersion: null,
    })
  })

  test("a Zoom identity that was read without a link is sent as null", async () => {
    const zoomIdentity: ZoomIdentity = { kind: "read", link: null }
    expect(await bodyOf((api) => api.resolveDesktopCall({ ...EVIDENCE, zoomIdentity }))).toHaveProperty(
      "zoomLink",
      null,
    )
  })

  test("a transcript keeps a time of 0 and leaves out what is unknown", async () => {
    const chunk = { ...CHUNK, spokenStartRelative: 0, transcriptionLagMs: null }
    expect(await bodyOf((api) => api.postTranscript("s", chunk))).toEqual({
      ...CHUNK,
      participantName: null,
      spokenStartRelative: 0,
    })
  })
})

describe("tokens", () => {
  const refused = () => json({}, 401)
  const none = () => Effect.succeed(null)

  test.each<[string, Partial<ApiClientDeps>, Array<Reply>, Array<string>, unknown]>([
    ["a 401 is sent again with a fresh token", {}, [refused(), me()], ["held", "fresh"], "o1"],
    ["a second 401 is final", {}, [refused(), refused()], ["held", "fresh"], 401],
    ["a 401 is final when the refresh returns no token", { refreshToken: none }, [refused()], ["held"], 401],
    ["a 401 to a token that was just refreshed is final", { getToken: () => null }, [refused()], ["fresh"], 401],
    ["nothing is sent without a token", { getToken: () => null, refreshToken: none }, [], [], null],
  ])("%s", async (_, deps, replies, tokens, outcome) => {
    const { api, run, sent } = setUp(replies, deps)
    expect(await run(Effect.catch(api.getCurrentOrganizationId(), ({ status }) => Effect.succeed(status)))).toBe(
      outcome,
    )
    expect(sent.map(({ headers }) => headers["authorization"])).toEqual(tokens.map((token) => `Bearer ${token}`))
  })

  test.each<[string, Partial<ApiClientDeps>, Array<Reply>]>([
    ["while it waits for a token", { getToken: () => null }, []],
    ["before it is refused", {}, [refused()]],
  ])("a request isn't sent for the next user, who signs in %s", async (_, deps, replies) => {
    const session = { user: "mara" }
    const { advance, api, runFork, sent } = setUp(replies, {
      currentUserId: () => session.user,
      getToken: () => accessTokenOf(session.user),
      refreshToken: () => Effect.sync(() => accessTokenOf((session.user = "idris"))),
      ...deps,
    })
    const request = api.updateDesktopSettings({ chatInjectionEnabled: true })
    runFork(Effect.ignore(request))
    await advance(0)
    runFork(Effect.ignore(request)) // A repetition by its caller.
    await advance(0)
    expect(sent.map(({ headers }) => headers["authorization"])).toEqual(
      replies.map(() => `Bearer ${accessTokenOf("mara")}`),
    )
  })

  test("a request from before the stored session was restored is sent when it is repeated", async () => {
    const session: { user: string | null } = { user: null }
    const { api, run, sent } = setUp([json({ ok: true })], {
      currentUserId: () => session.user,
      getToken: () => session.user && accessTokenOf(session.user),
      refreshToken: none,
    })
    const report = api.reportClientDiagnostic({
      source: "auto_updater",
      level: "warn",
      code: "update_writability_probe_failed",
      context: {},
    })
    await run(Effect.ignore(report))
    session.user = "mara"
    await run(Effect.ignore(report))
    expect(sent.map(({ headers }) => headers["authorization"])).toEqual([`Bearer ${accessTokenOf("mara")}`])
  })
})

describe("failures", () => {
  const broken = (status: number) => {
    const open = makeOpenResponse(status)
    open.break(new Error("cut"))
    return open.response
  }

  test.each<[Reply, string, number | null, string | null]>([
    [json({ _tag: "Gone" }, 404), 'returned HTTP 404: {"_tag":"Gone"}', 404, "Gone"],
    [
      new Response(`a\r\n\nb${"c".repeat(800)}`, { status: 502 }),
      `returned HTTP 502: a b${"c".repeat(495)}`,
      502,
      null,
    ],
    [broken(500), "returned HTTP 500", 500, null],
    [broken(200), "could not be read: cut", 200, null],
    [json({}), "response failed validation: organizationId: Missing", 200, null],
    [new Error("fetch failed", { cause: new Error("reset") }), "request failed: fetch failed → reset", null, null],
  ])("name what went wrong (%#)", async (reply, what, status, errorTag) => {
    const { api, failure } = setUp([reply])
    expect(await failure(api.getCurrentOrganizationId())).toMatchObject({
      message: `GET /auth/me ${what}`,
      status,
      errorTag,
    })
  })

  test.each(["", "null"])("a successful response with the body %j is an error", async (text) => {
    const { api, failure } = setUp([new Response(text)])
    expect((await failure(api.endDesktopSession("s"))).message).toContain("response failed validation: <root>")
  })

  test.each<[Reply, string]>([
    ["hang", "timed out after 30000ms"],
    [makeOpenResponse().response, "could not be read: timed out after 30000ms"],
  ])("a transport that hangs is aborted after 30 s (%#)", async (reply, what) => {
    const { advance, api, failure, sent } = setUp([reply])
    const failed = failure(api.getCurrentOrganizationId())
    await advance(29_999)
    expect(sent[0]?.signal?.aborted).toBe(false)
    await advance(1)
    expect([(await failed).message, sent[0]?.signal?.aborted]).toEqual([`GET /auth/me ${what}`, true])
  })

  test.each([
    [
      json({ minimumVersion: "2.0.0", updateUrl: "ftp://x", message: "Old" }, 426),
      { minimumVersion: "2.0.0", message: "Old" },
    ],
    [new Response("", { status: 426 }), { minimumVersion: "" }],
  ])("a 426 forces the upgrade, also after a refresh (%#)", async (reply, details) => {
    const { api, events, failure } = setUp([json({}, 401), reply])
    expect(await failure(api.getCurrentOrganizationId())).toMatchObject({
      status: 426,
      message: "GET /auth/me rejected: client version below minimum (426 Upgrade Required)",
    })
    expect(events).toEqual(["refresh", { appVersion: "1.2.3", ...details }])
  })
})

describe("a wedged transport", () => {
  const setUpWedge = () => {
    const world = setUp([])
    const post = async (reply: Reply, times = 1) => {
      for (let count = 0; count < times; count++) {
        world.reply(reply)
        await world.failure(world.api.pauseDesktopSession("s"))
      }
    }
    return { ...world, post }
  }

  test("is reset once, and not again before an answer and a minute have passed", async () => {
    const { advance, events, logged, post, sent } = setUpWedge()
    await post(offline(), 4)
    expect([events.splice(0), sent.length]).toEqual([["unreachable", "reset"], 4])

    await advance(59_000)
    await post(json({}, 500))
    await post(offline(), 3)
    expect(events.splice(0)).toEqual(["reachable", "unreachable"])
    expect(logged("still in cooldown")).toMatchObject([{ annotations: { remainingMs: 1000 } }])

    await advance(1000)
    await post(json({}, 500))
    await post(offline(), 3)
    expect(events).toEqual(["reachable", "unreachable", "reset"])
  })

  test("isn't assumed for failures spread over more than 90 s", async () => {
    const { advance, events, post } = setUpWedge()
    await post(offline())
    await advance(90_001)
    await post(offline(), 2)
    expect(events).toEqual([])
  })

  test("sends an idempotent request once more after the reset", async () => {
    const { api, events, post, reply, run } = setUpWedge()
    await post(offline(), 2)
    reply(offline(), json({}))
    await run(api.postTranscript("s", CHUNK))
    expect(events).toEqual(["unreachable", "reset", "reachable"])
  })

  test("fails with the first error when the resend fails too", async () => {
    const { api, failure, post, reply, sent } = setUpWedge()
    await post(offline(), 2)
    reply(new Error("first"), new Error("second"))
    expect([(await failure(api.getDesktopSettings())).message, sent.length]).toEqual([
      "GET /desktop/settings request failed: first",
      4,
    ])
  })

  test("isn't assumed for aborted requests, but one that hangs shows even after its caller has given up", async () => {
    const { advance, api, events, runFork, sent } = setUp([])
    const giveUp = (task: Effect.Effect<unknown, unknown>) => runFork(Effect.timeoutOption(task, 3000))
    for (let count = 0; count < 3; count++) giveUp(api.resolveDesktopCall(EVIDENCE))
    giveUp(api.endDesktopSession("s"))
    await advance(3000)
    expect(sent.map(({ signal }) => signal?.aborted)).toEqual([true, true, true, false])
    await advance(11_999)
    expect(events).toEqual([])
    await advance(15_001)
    expect([events, sent[3]?.signal?.aborted]).toEqual([["unreachable"], true])
  })
})
