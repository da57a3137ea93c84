// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPage } from "#testing/render-app.tsx"
import { AgendaId } from "#web/api/agendas/agenda-id.ts"
import type { AgendaTopic, MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import { ZOOM } from "#web/meetings/meetings.fixture.ts"
import { agendaMarkdown } from "./agenda-markdown.ts"
import { AgendaPanel, type AgendaPanelProps } from "./agenda-panel.tsx"

const entry = (text: string, fields: Partial<AgendaTopic> = {}): AgendaTopic => ({
  id: text,
  text,
  kind: "ask",
  covered: false,
  outcome: null,
  items: [],
  ...fields,
})

const AGENDA: MeetingAgenda = {
  id: AgendaId.make(crypto.randomUUID()),
  threadId: null,
  sourceSessionId: null,
  title: "Plan",
  phase: "live",
  health: "tracking",
  revision: 1,
  finalizedAt: null,
  focusTopicId: "Price",
  topics: [
    entry("Pilot", { covered: true, outcome: "Went\n  well ", items: [entry("Depots", { outcome: "Two" })] }),
    entry("Price"),
    entry("Legal", { items: [entry("Terms", { covered: true, origin: "agentLive" })] }),
    entry("Dates", { origin: "agentLive" }),
  ],
}
const [START, END] = ["2026-01-05T15:04:00", "2026-01-05T15:30:00"]

const show = (props: Partial<AgendaPanelProps> = {}) =>
  renderPage(
    <AgendaPanel
      agendaState={{
        agenda: AGENDA,
        isLoading: false,
        hasError: false,
        coverageError: false,
        refresh: () => {},
        setCovered: () => {},
      }}
      name="My plan"
      meetingTitle="Q1/Q2 review"
      scheduledStart={START}
      scheduledEnd={END}
      meetingLink={ZOOM}
      attendees={[{ email: "ada@vessim.example", name: "Ada", responseStatus: "accepted" }]}
      currentUserEmail={null}
      currentUserName={null}
      onClose={() => {}}
      {...props}
    />,
  )

const choose = async (name: string) => {
  fireEvent.keyDown(screen.getByRole("button", { name: "More actions for My plan" }), { key: "Enter" })
  fireEvent.click(await screen.findByRole("menuitem", { name }))
}

test("the agenda is copied and downloaded as Markdown", async () => {
  const main = installMainProcess()
  await show()
  await choose("Copy")
  await screen.findByText("Copied to clipboard")
  const text = [
    "# Q1/Q2 review\nPlan\nMon 5 Jan 3:04 PM – 3:30 PM",
    "## Pilot — Covered\n- Depots\n  - Outcome: Two\nOutcome: Went well",
    "## Price — Partly covered",
    "## Legal — Partly covered\n- Terms (added by Orvo)",
    "## Dates (added by Orvo) — Not yet discussed",
  ].join("\n\n")
  expect(main.sentOn(IpcChannel.ClipboardWrite)).toEqual([{ text }])

  const click = vi.spyOn(HTMLAnchorElement.prototype, "click").mockReturnValue()
  onTestFinished(() => click.mockRestore())
  await choose("Download")
  expect(click.mock.contexts).toMatchObject([{ download: "Q1_Q2 review.md" }])
})

test.each([
  ["Plan", START, "# Plan\nMon 5 Jan 3:04 PM"],
  [null, "soon", "# Plan"],
])("without topics, the meeting %j starting %s exports only its header", (meetingTitle, start, text) => {
  expect(agendaMarkdown({ ...AGENDA, topics: [] }, meetingTitle, start, null)).toBe(text)
})

test.each([
  [ZOOM, ZOOM],
  ["https://example.com/zoom.us", undefined],
])("the details list the attendees, and for %s link to %s", async (meetingLink, href) => {
  await show({ meetingLink })
  fireEvent.click(screen.getByRole("button", { name: /Mon 5 Jan/ }))
  await screen.findByText("ada@vessim.example")
  expect(screen.queryByRole("link", { name: "Join call" })?.getAttribute("href")).toBe(href)
})

test("without times and attendees there are no details", async () => {
  await show({ scheduledStart: null, attendees: [] })
  expect(screen.queryByRole("button", { name: /Attendees/ })).toBeNull()
})
