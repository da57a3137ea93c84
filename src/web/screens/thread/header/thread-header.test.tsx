// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { chooseFromMenu } from "#web/library/menus.fixture.ts"
import { callPanelAtom } from "#web/meetings/bots/call-panel-state.ts"
import { ZOOM } from "#web/meetings/meetings.fixture.ts"
import { railOpenAtom } from "../side/rail-open.ts"
import { type AgendaCta, canJoinFromBar, isAgendaCtaBusy, meetingScheduleLabel } from "./meeting-bar-rules.ts"
import type { MeetingBarProps } from "./meeting-bar.tsx"
import { ThreadHeader, type ThreadHeaderProps } from "./thread-header.tsx"

const [START, END] = ["2025-03-04T09:05:00", "2025-03-04T09:35:00"]

test.each([
  ["live", START, END, "9:05 AM – 9:35 AM"],
  ["live", START, "soon", "9:05 AM"],
  ["upcoming", START, END, "Tue 4 Mar · 9:05 AM – 9:35 AM"],
  ["ended", START, null, "Tue 4 Mar · 9:05 AM"],
  ["ended", "soon", END, null],
  ["live", null, END, null],
] as const)("a meeting that is %s, from %s to %s, reads %s", (stage, start, end, label) => {
  expect(meetingScheduleLabel(stage, start, end)).toBe(label)
})

test.each([
  ["upcoming", ZOOM, true, true],
  ["live", ZOOM, false, true],
  ["live", ZOOM, true, false],
  ["ended", ZOOM, false, false],
  ["upcoming", "https://meetings.example/1", false, false],
] as const)(
  "a meeting that is %s at %s, recorded here %s, can be joined %s",
  (stage, link, isRecordedHere, canJoin) => {
    expect(canJoinFromBar(stage, link, isRecordedHere)).toBe(canJoin)
  },
)

test.each([
  [{ label: "Agenda" }, true],
  [{ label: "Create agenda" }, false],
  [{ label: "Create agenda", disabled: true }, true],
] as const)("the agenda button %j is busy: %s", (cta: Pick<AgendaCta, "disabled" | "label">, isBusy) => {
  expect(isAgendaCtaBusy(cta)).toBe(isBusy)
})

const HEADER: ThreadHeaderProps = {
  threadId: "t",
  threadTitle: "Pilot review",
  showFeedback: true,
  sourcesOpen: false,
  callAction: { kind: "none" },
  onToggleSources: () => {},
  onAddOrvoToCall: () => {},
  onRenameThread: () => {},
  onMoveThread: () => {},
  onDeleteThread: () => {},
}

const MEETING: MeetingBarProps = {
  stage: "upcoming",
  hasOrvoLeft: false,
  scheduledStart: START,
  scheduledEnd: END,
  notRecording: true,
  meetingLink: ZOOM,
  agendaCta: { label: "View agenda", onClick: () => {} },
  desktopCaptureActive: false,
  practice: false,
}

test.each([
  [{ threadTitle: "" }, ""],
  [{ showFeedback: false }, "Pilot review"],
  [{ threadTitle: null, meetingBar: { ...MEETING, practice: true } }, "Practice call"],
  [
    { meetingBar: MEETING },
    "Pilot reviewUpcoming meetingNot recordingTue 4 Mar · 9:05 AM – 9:35 AM·Join callView agenda",
  ],
])("a header with %j reads %s", async (props, text) => {
  const { container } = await renderPage(<ThreadHeader {...HEADER} {...props} />)
  await waitFor(() => expect(container.textContent).toBe(text))
})

test("the menu's button has the focus again after a renaming and after a move", async () => {
  const onRenameThread = vi.fn<(title: string) => void>()
  const onMoveThread = vi.fn<(restoreFocus: () => void) => void>((restoreFocus) => restoreFocus())
  await renderApp(<ThreadHeader {...HEADER} {...{ onRenameThread, onMoveThread }} />)
  const menuButton = screen.getByRole("button", { name: "Thread actions" })

  await chooseFromMenu("Thread actions", "Rename")
  fireEvent.change(await screen.findByLabelText("Thread name"), { target: { value: "Price talk" } })
  fireEvent.click(screen.getByRole("button", { name: "Save" }))
  await until(() => document.activeElement === menuButton)
  expect(onRenameThread.mock.calls).toEqual([["Price talk"]])

  menuButton.blur()
  await chooseFromMenu("Thread actions", "Move to workspace")
  await until(() => onMoveThread.mock.calls.length > 0 && document.activeElement === menuButton)
})

test("a click on Sources isn't lost while the rail's code still loads", async () => {
  const { registry } = await renderPage(<ThreadHeader {...HEADER} onToggleSources={undefined} />)
  fireEvent.click(screen.getByRole("button", { name: "Sources", pressed: false }))
  screen.getByRole("button", { name: "Sources", pressed: true })
  expect(registry.get(railOpenAtom)).toBe(true)
})

test("the call of another thread opens there", async () => {
  const backend = await connectToLocalBackend()
  const { call, thread } = beginCall(backend.world)
  const header = <ThreadHeader {...HEADER} callAction={{ kind: "legacy", canvasOpen: false }} />
  const { address, registry } = await renderApp(header, { backend })
  fireEvent.click(await screen.findByRole("button", { name: "Open call" }))
  await until(() => address() !== "/")
  expect(address()).toBe(`/threads/${thread.id}?sessionId=${call.id}`)
  expect(registry.get(callPanelAtom)).toEqual({ sessionId: call.id, threadId: thread.id })
})
