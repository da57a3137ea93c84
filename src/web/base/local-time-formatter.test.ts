import { expect, onTestFinished, test, vi } from "vitest"
import { localTimeFormatter } from "./local-time-formatter.ts"

test("a formatter follows the computer to another time zone", () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  const format = localTimeFormatter("en-US", { weekday: "short", hour: "numeric", minute: "2-digit" })
  const formatIn = (zone: string) => {
    vi.stubEnv("TZ", zone)
    return format(Date.parse("2026-03-10T02:05:00Z")).replace(/\s/g, " ")
  }
  expect(["America/New_York", "Asia/Kolkata"].map(formatIn)).toEqual(["Mon 10:05 PM", "Tue 7:35 AM"])
})
