import type { Fetch } from "./fetch.ts"

/** A response, a network error, or a request that never completes and ignores its abort. */
export type Reply = Response | Promise<Response> | Error | "hang"

export interface SentRequest {
  readonly url: string
  readonly method: string | undefined
  readonly headers: Readonly<Record<string, string>>
  readonly body: unknown
  readonly signal: AbortSignal | null | undefined
}

/** A `fetch` that returns the replies in order, and hangs when there are none left. */
export const makeScriptedFetch = (...replies: Array<Reply>) => {
  const sent: Array<SentRequest> = []
  const fetch: Fetch = (url, { body, headers, method, signal }) => {
    sent.push({ url, method, headers: Object.fromEntries(new Headers(headers)), body, signal })
    const reply = replies.shift() ?? "hang"
    if (reply === "hang") return new Promise(() => {})
    return reply instanceof Error ? Promise.reject(reply) : Promise.resolve(reply)
  }
  return { fetch, sent, reply: (...more: Array<Reply>) => void replies.push(...more) }
}

/** A response whose body the test writes piece by piece. */
export const makeOpenResponse = (status = 200) => {
  let body!: ReadableStreamDefaultController<Uint8Array>
  const response = new Response(new ReadableStream({ start: (controller) => void (body = controller) }), { status })
  return {
    response,
    write: (text: string) => body.enqueue(Buffer.from(text)),
    break: (error: Error) => body.error(error),
  }
}
