import { createHash, randomUUID } from "node:crypto"
import { Effect, Layer } from "effect"
import { HttpRouter, HttpServerRequest, HttpServerResponse, UrlParams } from "effect/http"
import type { UserId } from "#contract/common/identifiers.ts"
import { isLoopbackUrl } from "./hosts.ts"
import { consentPage, webMessagePage } from "./identity-pages.ts"
import type { Person } from "./people/people-store.ts"
import { Backend } from "./services.ts"
import { WEB_CLIENT_ID } from "./web-settings.ts"

const CODE_LIFE_MS = 60_000
const ACCESS_LIFE_S = 3600
const REFRESH_LIFE_S = 30 * 24 * 3600

/** Remembers the user in this browser, so that a reloaded page gets new tokens without another sign-in. */
const SESSION_COOKIE = "identity_session"
const COOKIE_OPTIONS = { path: "/authorize", httpOnly: true, sameSite: "lax" } as const

interface Grant {
  readonly userId: UserId
  readonly challenge: string
  readonly redirectUri: string
  readonly nonce: string | undefined
  readonly expires: number
}

const html = (text: string) => HttpServerResponse.text(text, { contentType: "text/html" })

/** The local identity service: the authorization code flow with PKCE, single-use refresh tokens, and revocation. */
export const IdentityLive = Layer.unwrap(
  Effect.gen(function* () {
    const { appOrigin, identityOrigin, tokens, world } = yield* Backend
    const grants = new Map<string, Grant>()
    const spent = new Set<string>()
    const seconds = () => Math.floor(world.now() / 1000)
    const refuse = (error: string, status = 400) => HttpServerResponse.jsonUnsafe({ error }, { status })

    const queryOf = Effect.map(
      HttpServerRequest.HttpServerRequest,
      ({ url }) => new URL(url, identityOrigin).searchParams,
    )
    /** Codes are only sent to the app: to its own origin, or to a page that is served from this machine. */
    const isAllowed = (redirectUri: string) =>
      URL.parse(redirectUri)?.origin === appOrigin || isLoopbackUrl(redirectUri)
    const personWithId = (id: unknown) => [...world.people.byId.values()].find((person) => person.id === id)
    const grantCode = (query: URLSearchParams, person: Person) => {
      const code = randomUUID()
      grants.set(code, {
        userId: person.id,
        challenge: query.get("code_challenge") ?? "",
        redirectUri: query.get("redirect_uri") ?? "",
        nonce: query.get("nonce") ?? undefined,
        expires: world.now() + CODE_LIFE_MS,
      })
      return { code }
    }
    /** Responds with a redirect, or with a message if the request comes from a popup or a hidden frame. */
    const answerApp = (query: URLSearchParams, fields: Readonly<Record<string, string>>) => {
      const target = new URL(query.get("redirect_uri") ?? "")
      const answer = { ...fields, state: query.get("state") ?? "" }
      if (query.get("response_mode") === "web_message") return html(webMessagePage(answer, target.origin))
      for (const [name, value] of Object.entries(answer)) target.searchParams.set(name, value)
      return HttpServerResponse.redirect(target)
    }
    const askWho = Effect.gen(function* () {
      const query = yield* queryOf
      if (!isAllowed(query.get("redirect_uri") ?? "")) return refuse("invalid_request")
      if (query.get("prompt") !== "none") return html(consentPage(world.people.byId.values()))
      const cookie = (yield* HttpServerRequest.HttpServerRequest).cookies[SESSION_COOKIE]
      const session = cookie ? tokens.read(cookie) : undefined
      const person = session?.use === "session" ? personWithId(session.sub) : undefined
      return answerApp(query, person ? grantCode(query, person) : { error: "login_required" })
    })
    const decide = Effect.gen(function* () {
      const query = yield* queryOf
      const body = UrlParams.toRecord(yield* (yield* HttpServerRequest.HttpServerRequest).urlParamsBody)
      if (!isAllowed(query.get("redirect_uri") ?? "")) return refuse("invalid_request")
      const person = personWithId(body["user"])
      if (!person) return answerApp(query, { error: "access_denied", error_description: "The sign-in was cancelled." })
      const session = tokens.issue({ sub: person.id, use: "session", exp: seconds() + REFRESH_LIFE_S })
      const answer = answerApp(query, grantCode(query, person))
      return HttpServerResponse.setCookieUnsafe(answer, SESSION_COOKIE, session, COOKIE_OPTIONS)
    })
    const logOut = Effect.map(queryOf, (query) => {
      const returnTo = query.get("returnTo") ?? ""
      const answer = isAllowed(returnTo) ? HttpServerResponse.redirect(returnTo) : refuse("invalid_request")
      return HttpServerResponse.setCookieUnsafe(answer, SESSION_COOKIE, "", { ...COOKIE_OPTIONS, maxAge: 0 })
    })

    const answerTokens = (userId: string, clientId: string, issuer: string, nonce?: string) => {
      const person = personWithId(userId)
      if (!person) return refuse("invalid_grant", 403)
      const claims = { iss: `${issuer}/`, sub: userId, iat: seconds() }
      const { email, name } = person
      return HttpServerResponse.jsonUnsafe({
        access_token: tokens.issue({ ...claims, use: "access", exp: seconds() + ACCESS_LIFE_S }),
        refresh_token: tokens.issue({ ...claims, use: "refresh", exp: seconds() + REFRESH_LIFE_S, jti: randomUUID() }),
        id_token: tokens.issue({
          ...claims,
          use: "id",
          exp: seconds() + ACCESS_LIFE_S,
          aud: clientId,
          nonce,
          email,
          name,
        }),
        expires_in: ACCESS_LIFE_S,
        token_type: "Bearer",
      })
    }
    const exchange = Effect.gen(function* () {
      const request = yield* HttpServerRequest.HttpServerRequest
      const isJson = request.headers["content-type"]?.includes("json") === true
      const body = (isJson ? yield* request.json : UrlParams.toRecord(yield* request.urlParamsBody)) as Record<
        string,
        string
      >
      const clientId = body["client_id"] ?? ""
      // In a browser, pages reach this service on their own origin, and accept only tokens with that issuer.
      const issuer = (clientId === WEB_CLIENT_ID && request.headers["origin"]) || identityOrigin
      if (body["grant_type"] === "refresh_token") {
        const token = body["refresh_token"] ?? ""
        const claims = tokens.read(token)
        if (claims?.use !== "refresh" || spent.has(token)) return refuse("invalid_grant", 403)
        spent.add(token)
        return answerTokens(claims.sub, clientId, issuer)
      }
      const grant = grants.get(body["code"] ?? "")
      grants.delete(body["code"] ?? "")
      const challenge = createHash("sha256")
        .update(body["code_verifier"] ?? "")
        .digest("base64url")
      const isValid =
        grant &&
        grant.expires > world.now() &&
        grant.challenge === challenge &&
        grant.redirectUri === body["redirect_uri"]
      return isValid ? answerTokens(grant.userId, clientId, issuer, grant.nonce) : refuse("invalid_grant", 403)
    })
    const revoke = Effect.gen(function* () {
      const { token } = (yield* (yield* HttpServerRequest.HttpServerRequest).json) as { readonly token?: string }
      if (token) spent.add(token)
      return HttpServerResponse.empty({ status: 200 })
    })
    return Layer.mergeAll(
      HttpRouter.add("GET", "/authorize", askWho),
      HttpRouter.add("POST", "/authorize", decide),
      HttpRouter.add("GET", "/v2/logout", logOut),
      HttpRouter.add("POST", "/oauth/token", exchange),
      HttpRouter.add("POST", "/oauth/revoke", revoke),
      HttpRouter.add(
        "GET",
        "/.well-known/jwks.json",
        Effect.sync(() => HttpServerResponse.jsonUnsafe(tokens.publicKeys())),
      ),
    )
  }),
)
