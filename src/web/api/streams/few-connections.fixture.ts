import { performance } from "node:perf_hooks"
import { onTestFinished } from "vitest"
import { replaceBaseUrl } from "../client/base-url.ts"

let startTime = 0

const finishRequest = async (protocol: string) => {
  replaceBaseUrl("https://backend.test")
  const timing = { startTime: ++startTime, finalConnectionTimingInfo: { ALPNNegotiatedProtocol: protocol } }
  performance.markResourceTiming(timing, "https://backend.test/api/v1/threads", "fetch", globalThis, "", {}, 200)
  await new Promise((resolve) => setImmediate(resolve))
}

/** Until the running test ends, the network lets the backend be reached only by this protocol. */
export const reachBackendOver = async (protocol: "h2" | "http/1.1"): Promise<void> => {
  onTestFinished(async () => {
    await finishRequest("h2")
    replaceBaseUrl(undefined)
  })
  await finishRequest(protocol)
}
