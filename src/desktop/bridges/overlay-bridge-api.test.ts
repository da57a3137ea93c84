import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { makeOverlayBridge } from "./overlay-bridge-api.ts"

test("of all channels the overlay page can listen on five and invoke four", () => {
  const passed = { listened: [] as Array<string>, invoked: [] as Array<string> }
  const bridge = makeOverlayBridge({
    invoke: async (channel) => passed.invoked.push(channel),
    listen: (channel) => {
      passed.listened.push(channel)
      return () => {}
    },
  })
  const refusals = Object.values(IpcChannel).flatMap((channel) =>
    [() => bridge.on(channel, () => {}), () => bridge.invoke(channel, {})].flatMap((use) => {
      try {
        void use()
        return []
      } catch (error) {
        return [(error as Error).message]
      }
    }),
  )
  expect(passed).toEqual({
    listened: ["overlay:show", "overlay:dismiss", "overlay:pill:show", "overlay:pill:level", "overlay:pill:speaker"],
    invoked: ["overlay:action", "overlay:pill:drag", "overlay:pill:resize", "overlay:input-transparency"],
  })
  expect(refusals).toContain("Overlay window may not invoke IPC channel: capture:start")
  expect(refusals).toContain("Overlay window may not listen on IPC channel: overlay:action")
})
