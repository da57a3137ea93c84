import { makeOverlayBridge } from "#desktop/bridges/overlay-bridge-api.ts"
import { makeBridge } from "./bridge.ts"

/** The page's real bridge and bridge script, with the test as their main process. */
export const makeTestBridge = (answer: () => Promise<unknown> = async () => ({})) => {
  const listeners = new Map<string, (payload: unknown) => void>()
  const sent: Array<readonly [channel: string, payload: unknown]> = []
  const bridge = makeBridge({
    orvoOverlay: makeOverlayBridge({
      listen: (channel, listener) => {
        listeners.set(channel, listener)
        return () => {}
      },
      invoke: (channel, payload) => {
        sent.push([channel, payload])
        return answer()
      },
    }),
  })
  return { bridge, sent, push: (channel: string, payload: unknown = {}) => listeners.get(channel)!(payload) }
}
