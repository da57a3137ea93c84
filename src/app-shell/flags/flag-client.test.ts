// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { openFlagClient } from "./flag-client.ts"
import { flagTargetOf } from "./flag-target.ts"

test("a flag that changed while the event stream was lost, as during sleep, is read when the stream is back", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals())
  const streams: Array<{ readonly onprogress: () => void; readonly onerror: () => void }> = []
  class EventStream {
    responseText = ""
    onprogress = () => {}
    onerror = () => {}
    open() {}
    setRequestHeader() {}
    abort() {}
    send = () => void streams.push(this)
  }
  vi.stubGlobal("XMLHttpRequest", EventStream)
  let value = "true"
  vi.stubGlobal("fetch", async (url: string) =>
    Response.json(
      url.endsWith("/auth")
        ? { authToken: `.${btoa("{}")}.` }
        : [{ flag: "enable_automations", kind: "boolean", value }],
    ),
  )

  const seen: Array<unknown> = []
  const onValues = (variation: (key: "enable_automations", fallback: unknown) => unknown) =>
    void seen.push(variation("enable_automations", null))
  onTestFinished(openFlagClient("key", flagTargetOf(MARA), { onValues, onRefused: () => {} }))
  await vi.waitFor(() => expect(streams).toHaveLength(1))
  streams[0]!.onerror()
  value = "false"
  await vi.advanceTimersByTimeAsync(30_000)
  streams[1]!.onprogress()
  await vi.advanceTimersByTimeAsync(0)
  expect(seen).toEqual([true, false])
})
