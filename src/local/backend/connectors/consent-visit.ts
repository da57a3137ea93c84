/*
 * Turns a request to a consent page into a state and a decision, and builds the responses. One
 * handler serves both methods: a GET has no decision, so the answer function shows its page, and a
 * POST brings the pressed button's value from the form body.
 */
import { Effect, Layer } from "effect"
import { HttpRouter, HttpServerRequest, HttpServerResponse, UrlParams } from "effect/http"
import { expiredPage } from "./consent-pages.ts"

export const html = (text: string, status = 200) => HttpServerResponse.text(text, { contentType: "text/html", status })
export const expired = html(expiredPage(), 400)

/**
 * The redirect URI must have no query of its own, because the answer is appended after a new `?`.
 */
export const returnTo = (redirectUri: string, answer: Readonly<Record<string, string>>) =>
  HttpServerResponse.redirect(`${redirectUri}?${new URLSearchParams(answer).toString()}`)

const readVisit = Effect.gen(function* () {
  const request = yield* HttpServerRequest.HttpServerRequest
  // Without a query this is empty, which matches no stored flow.
  const state = new URLSearchParams(request.url.split("?")[1]).get("state") ?? ""
  const decision = request.method === "POST" ? UrlParams.toRecord(yield* request.urlParamsBody)["decision"] : undefined
  return { state, decision }
})

/** Serves a consent page: GET shows it, and its form posts the decision to the same URL. */
export const consentRoute = (
  path: `/${string}`,
  answer: (visit: Effect.Success<typeof readVisit>) => HttpServerResponse.HttpServerResponse,
) => {
  const handler = Effect.map(readVisit, answer)
  return Layer.merge(HttpRouter.add("GET", path, handler), HttpRouter.add("POST", path, handler))
}
