// @vitest-environment happy-dom
import { expect, onTestFinished, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { callBotSessionsAtom } from "../bots/call-bot-sessions.ts"
import { sessionsRestoredAtom, useGlobalSessionRestore } from "../bots/use-global-session-restore.ts"
import { ZOOM } from "../meetings.fixture.ts"
import { usePastCalls } from "./use-past-calls.ts"

test("a page that is loaded after a bot's call knows that the call is over, but not after the bot was removed", async () => {
  const backend = await connectToLocalBackend({ now: () => Date.now() })
  const { calendar, calls } = backend.world
  const meetingOn = (meetingLink: string) =>
    calendar.addMeeting(MARA, { title: "Call", startsInMinutes: -5, meetingLink })
  const botFor = (link: string) =>
    calls.addBotSession({ ownerId: MARA.id, link, platform: "zoom", threadId: null, title: null }, 0)
  const links = [ZOOM, "https://zoom.us/j/95500000002"]
  const meetings = links.map(meetingOn)
  const [over, removed] = links.map(botFor)
  removed!.ending = "removed"
  for (const bot of [over!, removed!]) calls.end(bot)

  const useCalls = () => {
    useGlobalSessionRestore()
    return meetings.map(usePastCalls())
  }
  const { result } = await renderAppHook(useCalls, { backend })
  await until(() => result.current[0] === "over")
  expect(result.current).toEqual(["over", null])
})

test("a page knows how another computer's recording of a meeting ended", async () => {
  const backend = await connectToLocalBackend({ now: () => Date.now() })
  const { calendar, calls, reports, threads } = backend.world
  const recorded = (["meeting_ended", "manual_stop"] as const).map((source, index) => {
    const meetingLink = `https://zoom.us/j/9550000001${index}`
    const meeting = calendar.addMeeting(MARA, { title: source, startsInMinutes: -5, meetingLink })
    const { thread } = threads.forMeeting(meeting.id, { ownerId: MARA.id, title: source, workspaceId: null })
    const recording = calls.addRecording(MARA.id, { threadId: thread.id })
    const stop = { id: "", action: "revoked", source, recordingSessionId: recording.id } as const
    const stamp = { userId: MARA.id, receivedAt: 0, timestamp: new Date(), disclosureTextVersion: "1" }
    reports.consentAudit.push({ ...stop, ...stamp })
    calls.end(recording)
    return meeting
  })
  const unrecorded = calendar.addMeeting(MARA, { title: "Other", startsInMinutes: -5, meetingLink: ZOOM })

  const { result } = await renderAppHook(usePastCalls, { backend })
  const known = () => [...recorded, unrecorded].map(result.current)
  await until(() => known()[0] === "over")
  expect(known()).toEqual(["over", "stopped", null])
})

test("a page knows of the calls in progress while the list of ended ones is still on its way", async () => {
  const backend = await connectToLocalBackend()
  stopClock()
  const bot = backend.world.calls.addBotSession(
    { ownerId: MARA.id, link: ZOOM, platform: "zoom", threadId: null, title: null },
    0,
  )
  onTestFinished(backend.controls.hold({ path: /sessions\/ended/ }))
  const { registry } = await renderAppHook(useGlobalSessionRestore, { backend })
  await until(() => registry.get(sessionsRestoredAtom))
  expect(registry.get(callBotSessionsAtom)).toMatchObject([{ id: bot.id }])
})
