import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { orvoDesktop } from "#web/base/desktop.ts"

type Receiver = (payload: unknown) => void

const held: Array<unknown> = []
let receiver: Receiver | null = null

/**
 * The link that started the app is pushed as soon as the page has loaded, which is before any view listens, and it can't
 * be asked for later. So the entry module calls this, and links wait here. Returns the function that stops it.
 */
export const listenForDeepLinks = (): (() => void) | undefined =>
  orvoDesktop()?.on(IpcChannel.DeepLinkNavigate, (payload) => (receiver ? receiver(payload) : held.push(payload)))

/** Hands over the links that have waited, then each new one until the returned function is called. */
export const receiveDeepLinks = (receive: Receiver): (() => void) => {
  receiver = receive
  for (const payload of held.splice(0)) receive(payload)
  return () => {
    receiver = null
  }
}
