import { expect, test } from "vitest"
import { launchBrowser } from "../../../e2e/browser.ts"
import { startBackend } from "./server.ts"

test("the flag service's client library reads the flags and is notified of changes", async () => {
  const backend = await startBackend()
  backend.setFlag("enable_automations", true)
  const browser = await launchBrowser()
  const page = await browser.newPage()
  await page.goto(`${backend.origin}/health`)
  await page.addScriptTag({ path: "node_modules/@harnessio/ff-javascript-client-sdk/dist/sdk.client-iife.js" })
  await page.evaluate(() => {
    const { Event, initialize } = (
      window as never as { HarnessFFSDK: typeof import("@harnessio/ff-javascript-client-sdk") }
    ).HarnessFFSDK
    const base = `${location.origin}/flags`
    const client = initialize("key", { identifier: "mara" }, { baseUrl: base, eventUrl: base })
    client.on(Event.READY, (flags) => (document.title = String(flags["enable_automations"])))
    client.on(Event.CHANGED, ({ flag, value }) => (document.title = `${flag} ${value}`))
  })
  await expect.poll(() => page.title()).toBe("true")
  // The client opens its event stream only after it has reported to be ready.
  await expect.poll(() => backend.controls.requestsTo("/flags/stream").length).toBe(1)
  backend.setFlag("enable_automations", false)
  await expect.poll(() => page.title()).toBe("enable_automations false")
  await browser.close()
  await backend.stop()
})
