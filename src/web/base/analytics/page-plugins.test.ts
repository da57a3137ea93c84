// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { makePagePlugins } from "./page-plugins.ts"
import { isPrivateAddress } from "./private-address.ts"

test.each([
  ["/threads/42", "?tab=notes&sessionId=7", false],
  ["/login", "?utm_source=news&gclid=1", false],
  ["/invite", "", false],
  ["/invite/secret", "", true],
  ["/share/secret", "", true],
  ["/auth/google/callback", "?code=1", true],
  ["/login", "?returnTo=%2Fshare%2Fsecret", true],
  ["/artifacts", "?search=jonas%40ostrel.example", true],
])("the URL %s%s is private: %s", (path, query, isPrivate) => {
  expect(isPrivateAddress(path, query)).toBe(isPrivate)
})

test("the replay runs only while the page's URL is public", async () => {
  const steps: Array<string> = []
  const load = async () => ({
    name: "replay",
    start: async () => void steps.push("start"),
    stop: () => void steps.push("stop"),
  })
  const plugins = makePagePlugins({ replay: load })
  plugins.onAddressChange("/share/secret", "")
  plugins.start(({ name = "" }) => ({ promise: Promise.resolve(steps.push(name)) }))
  await Promise.resolve()
  expect(steps).toEqual([])

  plugins.onAddressChange("/home", "")
  await expect.poll(() => steps).toEqual(["replay"])
  plugins.onAddressChange("/threads/42", "")
  plugins.onAddressChange("/share/secret", "")
  plugins.onAddressChange("/home", "")
  expect(steps).toEqual(["replay", "stop", "start"])
})
