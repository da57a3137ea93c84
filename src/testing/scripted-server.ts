import { createServer, type IncomingHttpHeaders, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { text } from "node:stream/consumers"
import { onTestFinished } from "vitest"
import { signInWith } from "./auth-adapter.ts"
import { replaceBaseUrl } from "#web/api/client/base-url.ts"
import { resetForceUpgrade } from "#web/api/client/force-upgrade.ts"

interface SimulatedPage {
  readonly happyDOM?: { readonly settings: { readonly fetch: { disableSameOriginPolicy: boolean } } }
}

/**
 * Points every client of the page at this origin until the running test ends. In a simulated page, requests then count
 * as same-origin.
 */
export const pointClientsAt = (origin: string): void => {
  const policy = (globalThis as SimulatedPage).happyDOM?.settings.fetch ?? { disableSameOriginPolicy: true }
  const before = policy.disableSameOriginPolicy
  policy.disableSameOriginPolicy = true
  replaceBaseUrl(origin)
  onTestFinished(() => {
    policy.disableSameOriginPolicy = before
    replaceBaseUrl(undefined)
    resetForceUpgrade()
  })
}

export interface ScriptedRequest {
  readonly method: string
  readonly url: string
  readonly headers: IncomingHttpHeaders
  readonly body: string
  readonly response: ServerResponse
}

export type Script = (request: ScriptedRequest) => unknown

/**
 * A server with responses scripted by the test, byte by byte, for what the local backend would never send. The token is
 * "token".
 */
export const connectToScript = async (script: Script) => {
  const requests: Array<ScriptedRequest> = []
  const server = createServer(async (incoming, response) => {
    const { headers, method = "", url = "" } = incoming
    const request = { method, url, headers, response, body: await text(incoming) }
    requests.push(request)
    script(request)
  })
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  pointClientsAt(origin)
  signInWith("token")
  return { origin, requests }
}

/** A text is sent as it is, anything else as JSON. */
export const answer =
  (status: number, body: unknown = "", headers: Readonly<Record<string, string>> = {}): Script =>
  ({ response }) =>
    typeof body === "string"
      ? response.writeHead(status, headers).end(body)
      : response.writeHead(status, { "content-type": "application/json", ...headers }).end(JSON.stringify(body))

export const dropConnection: Script = ({ response }) => response.destroy()

/** The frames of an event stream, one for each value. */
export const frames = (...values: ReadonlyArray<unknown>): string =>
  values.map((value) => `data: ${JSON.stringify(value)}\n\n`).join("")
