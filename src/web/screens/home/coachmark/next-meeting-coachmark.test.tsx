// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { cardPlace } from "./card-place.ts"
import { NextMeetingCoachmark } from "./next-meeting-coachmark.tsx"
import { COACHMARK_ANCHOR_RETRIES } from "./use-anchor.ts"

const card = () => screen.queryByRole("dialog", { name: "Prep for your next meeting" })

const Page = ({ hasMeeting }: { readonly hasMeeting: boolean }) => (
  <>
    <ul>
      <li data-next-meeting={hasMeeting || undefined}>
        <button>Join</button>
      </li>
    </ul>
    <NextMeetingCoachmark show />
  </>
)

const frames = (count: number) =>
  act(async () => {
    for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame)
  })

test.each([
  ["a press elsewhere", () => fireEvent.mouseDown(document.body), false],
  ["Escape", () => fireEvent.keyDown(document.body, { key: "Escape" }), true],
  ["Tab", () => fireEvent.keyDown(card()!, { key: "Tab" }), true],
  ["Got it", () => fireEvent.click(screen.getByRole("button", { name: "Got it" })), true],
])(
  "%s dismisses the card, and only a key or its button moves the focus to the meeting",
  async (_name, dismiss, movesFocus) => {
    const { rerender } = await renderPage(<Page hasMeeting={false} />)
    expect(card()).toBeNull()
    rerender(<Page hasMeeting />)
    await until(card)
    expect([document.activeElement, screen.getByRole("status").textContent]).toEqual([
      card(),
      "Tip: open your next meeting to review goals, risks, and a talk track.",
    ])
    dismiss()
    expect([card(), screen.getByRole("status").textContent]).toEqual([null, ""])
    expect(document.activeElement === screen.getByRole("button")).toBe(movesFocus)
  },
)

test.each([
  ["all_meetings", true],
  ["off", false],
] as const)("the card says that Orvo is going to join only if it does: with auto-join %s", async (mode, isJoining) => {
  const backend = await connectToLocalBackend()
  backend.world.preferences.of(MARA.id).autoJoin = mode
  await renderApp(<Page hasMeeting />, { backend })
  await until(() => card()?.textContent.includes("lined up to join") === isJoining)
  expect(card()).not.toBeNull()
})

test("without a meeting that can be joined the card stays away for good", async () => {
  const { rerender } = await renderPage(<Page hasMeeting={false} />)
  await frames(COACHMARK_ANCHOR_RETRIES + 1)
  rerender(<Page hasMeeting />)
  await frames(2)
  expect(card()).toBeNull()
})

test("the card stands beside the row, or below it in a narrow window", () => {
  const row = { top: 100, bottom: 156, right: 900 }
  expect([cardPlace(row, 1400), cardPlace(row, 1000), cardPlace({ ...row, right: 300 }, 390)]).toEqual([
    { left: 912, top: 100 },
    { left: 556, top: 168 },
    { left: 16, top: 168 },
  ])
})
