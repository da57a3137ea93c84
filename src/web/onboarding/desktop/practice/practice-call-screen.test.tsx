// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import { PracticeCallScreen } from "./practice-call-screen.tsx"
import type { PracticeCapture } from "./use-practice-capture.ts"

const SILENCE = { phase: "idle", start: () => {}, end: () => {} } as const
const SKIP = "Skip — I'd rather not say it out loud"

const setUp = async (transcript: PracticeCapture["transcript"] = []) => {
  const advance = stopClock()
  const told: Array<string> = []
  await renderPage(
    <PracticeCallScreen
      call={{ ...SILENCE, transcript, end: () => told.push("end") }}
      onReady={() => told.push("ready")}
      onEnded={(outcome) => told.push(outcome)}
      userName=" "
      userFirstName=""
    />,
  )
  const press = (name: string) => act(async () => fireEvent.click(screen.getByRole("button", { name })))
  const tab = () => screen.getByRole("tab", { name: "Live call suggestions" })
  return { advance, told, press, tab }
}

test("a user who says nothing can go on after 8 s, and sees the sample after 7 more", async () => {
  const { advance, press, tab, told } = await setUp()
  expect(screen.getByRole("heading", { level: 2 }).textContent).toBe("Orvo <> You Intro Call")
  await advance(1900)
  expect([told, screen.queryByRole("button", { name: SKIP })]).toEqual([[], null])
  await advance(200)
  expect([told, screen.queryByRole("button", { name: SKIP })]).toEqual([["ready"], expect.anything()])
  expect(tab()).toHaveProperty("disabled", true)

  await advance(6000)
  await press("Continue")
  await advance(6900)
  expect(screen.queryByTestId("sample-whisper-card")).toBeNull()
  await advance(200)
  screen.getByTestId("sample-whisper-card")
  await press("Continue")
  expect(told).toEqual(["ready", "end", "end", "finished"])
})

test("the user's words aren't read out, because the microphone would hear them", async () => {
  await setUp([{ speaker: "You", speakerRole: "user", text: "Let's talk.", startTime: 0, endTime: 0, isFinal: true }])
  expect(screen.getByText("Let's talk.").closest("[aria-live]")).toBeNull()
})

test("a skip is reported unless the user goes back and continues", async () => {
  const { advance, press, tab, told } = await setUp()
  await advance(1100)
  await advance(1000)
  await press(SKIP)
  await act(async () => fireEvent.click(tab()))
  await press("Dismiss suggestion")
  await press("Continue")
  expect(told.at(-1)).toBe("skipped")

  await press("Back")
  await advance(1100)
  await advance(6000)
  expect(told.filter((what) => what === "ready")).toHaveLength(2)
  await press("Continue")
  await press("Continue")
  expect(told.at(-1)).toBe("finished")
})
