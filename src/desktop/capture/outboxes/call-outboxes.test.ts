import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Effect } from "effect"
import { expect, onTestFinished, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeRealFileSystem } from "../../platform/file-system.ts"
import { makeDesktopStores } from "../../shell/storage/desktop-stores.ts"
import { makeFakeBackend, refused, SESSION_NOT_FOUND } from "../pipeline/backend.fixture.ts"
import { makeCallOutboxes } from "./call-outboxes.ts"

const timestamp = "2026-03-10T09:00:00.000Z"
const GRANT = { id: "1", action: "granted", source: "auto", disclosureTextVersion: "1.0", timestamp } as const
const NOTICE = {
  id: "2",
  recordingSessionId: "one",
  platform: "zoom",
  outcome: "failed",
  failureReason: "chat_not_open",
  noticeTextVersion: "abc",
  timestamp,
} as const

const makeFolder = () => {
  const folder = mkdtempSync(join(tmpdir(), "orvo-outboxes-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

/** One run of the app. Nothing of it but the files in the folder reaches the next. */
const launch = async (folder = makeFolder()) => {
  const runtime = makeTestRuntime()
  const backend = makeFakeBackend()
  const outboxes = makeCallOutboxes({
    ...runtime,
    ...makeDesktopStores(makeRealFileSystem(), folder),
    apiClient: backend.api,
    callRecords: { sendRest: () => Effect.void, close: () => {} },
    currentUserId: () => backend.world.userId,
    log: () => {},
  })
  await runtime.run(outboxes.load)
  const file = (name: string): unknown => JSON.parse(readFileSync(join(folder, name), "utf8"))
  return { ...runtime, ...outboxes, backend, file, folder }
}

test("what a killed process could not deliver is sent unchanged at the next launch", async () => {
  const killed = await launch()
  for (const name of ["logConsentEvent", "logChatNoticeEvent", "endDesktopSession"] as const) {
    killed.backend.fail(name, refused(503))
  }
  killed.consentAudit.enqueue(GRANT)
  killed.chatNoticeAudit.enqueue(NOTICE)
  killed.sessionEnd.enqueue("one")
  killed.sessionEnd.enqueue("one")
  await killed.advance(3000)
  expect(killed.file("consent-audit-pending.json")).toEqual([{ ...GRANT, userId: "mara", retries: 3 }])
  expect(killed.logged("desktop.consent.audit.local_fallback")).toHaveLength(1)

  const next = await launch(killed.folder)
  expect(next.backend.requests.map(({ input }) => input)).toEqual([[GRANT], [NOTICE], ["one"]])
  expect(next.file("consent-audit-pending.json")).toEqual([])
})

test("after a permanent rejection, an audit is parked and a session end dropped", async () => {
  const { backend, chatNoticeAudit, file, logged, sessionEnd } = await launch()
  backend.fail("logChatNoticeEvent", refused(422))
  backend.fail("endDesktopSession", SESSION_NOT_FOUND)
  chatNoticeAudit.enqueue(NOTICE)
  sessionEnd.enqueue("one")
  expect(file("chat-notice-audit-parked.json")).toMatchObject([NOTICE])
  expect([file("chat-notice-audit-pending.json"), file("session-end-pending.json")]).toEqual([[], []])
  expect(logged("desktop.session_end.dropped")).toMatchObject([{ annotations: { sessionId: "one", status: 404 } }])
})

test.each([403, 404, 409, 413, 426])(
  "a session's end refused with %i is tried again, and holds up no other",
  async (status) => {
    const { advance, backend, sessionEnd } = await launch()
    for (const id of ["one", "two"]) backend.sessions.set(id, { userId: "mara", status: "active", transcript: [] })
    const statuses = () => [...backend.sessions.values()].map((session) => session.status)
    backend.fail("endDesktopSession", refused(status), 1)
    for (const id of ["one", "two"]) sessionEnd.enqueue(id)
    expect(statuses()).toEqual(["active", "ended"])
    await advance(1000)
    expect(statuses()).toEqual(["ended", "ended"])
  },
)

// Each audit rewrites the whole queue, which takes seconds on a busy machine.
test("the 501st audit replaces the oldest, which is logged", { timeout: 60_000 }, async () => {
  const { backend, consentAudit, logged } = await launch()
  backend.fail("logConsentEvent", refused(null))
  for (let id = 0; id <= 500; id++) consentAudit.enqueue({ ...GRANT, id: String(id) })
  expect(logged("desktop.consent.audit.failed")).toMatchObject([
    { level: "Error", annotations: { consentEventId: "0", reason: "overflow" } },
  ])
})
