// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { renderPageHook } from "#testing/render-app.tsx"
import { answer, connectToScript } from "#testing/scripted-server.ts"
import { stopClock, until } from "#testing/time.ts"
import { useWhisperDetections } from "../suggestions/whisper-session.ts"
import { useLineFlags } from "./use-line-flags.ts"

test("line flags don't reopen the stream of a call that is over", async () => {
  const pass = stopClock()
  const { requests } = await connectToScript(answer(503))
  const { result } = await renderPageHook(() => {
    useLineFlags("s", null)
    return useWhisperDetections("s", { isCallLive: false })
  })
  await until(() => !result.current.isLoading)
  await pass(2000)
  await pass(4000)
  expect(requests).toHaveLength(1)
})
