import { createHash, randomUUID } from "node:crypto"
import { Effect, Layer } from "effect"
import { HttpRouter, HttpServerRequest, HttpServerResponse, UrlParams } from "effect/http"
import type { UserId } from "#web/api/authorization.ts"
import { Backend } from "./services.ts"
import type { Person } from "./world.ts"

const CODE_LIFE_MS = 60_000
const ACCESS_LIFE_S = 3600
const REFRESH_LIFE_S = 30 * 24 * 3600

interface Grant {
  readonly userId: UserId
  readonly challenge: string
  readonly redirectUri: string
  readonly nonce: string | undefined
  readonly expires: number
}

const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)

const consentPage = (people: Iterable<Person>, query: string) => `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <title>Sign in to Orvo</title>
    <style>
      body { display: grid; place-content: center; min-height: 100vh; margin: 0; background: #f5f6f2; color: #141114; font: 16px/1.5 system-ui, sans-serif; }
      form { display: grid; gap: 8px; width: 420px; padding: 32px; border: 1px solid #d9dad6; border-radius: 12px; background: #fff; }
      h1 { margin: 0; font-size: 22px; font-weight: 500; }
      p { margin: 0 0 12px; color: #5c595d; font-size: 14px; }
      button { height: 48px; padding: 0 16px; border: 1px solid #c9cac5; border-radius: 6px; background: none; color: inherit; font: inherit; text-align: left; }
      button:hover { background: #f0f1ec; }
      button.deny { border: 0; color: #5c595d; text-align: center; }
    </style>
  </head>
  <body>
    <form method="post" action="/authorize?${escapeHtml(query)}">
      <h1>Sign in to Orvo</h1>
      <p>The local identity service. Choose who you are.</p>
      ${[...people].map(({ email, id, name }) => `<button name="user" value="${id}">${name} · ${email}</button>`).join("\n      ")}
      <button name="user" value="" class="deny">Cancel</button>
    </form>
  </body>
</html>`

/** Authorization code with PKCE, refresh tokens that count once, and revocation, as the real identity service has them. */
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
    /** Only the app gets codes: its web origin, or its page in a browser on this machine. */
    const isAllowed = (redirectUri: string) => {
      const url = URL.parse(redirectUri)
      return url !== null && (url.origin === appOrigin || (url.protocol === "http:" && url.hostname === "127.0.0.1"))
    }
    const askWho = Effect.map(queryOf, (query) =>
      isAllowed(query.get("redirect_uri") ?? "")
        ? HttpServerResponse.text(consentPage(world.people.values(), query.toString()), { contentType: "text/html" })
        : refuse("invalid_request"),
    )
    const decide = Effect.gen(function* () {
      const query = yield* queryOf
      const body = UrlParams.toRecord(yield* (yield* HttpServerRequest.HttpServerRequest).urlParamsBody)
      const redirectUri = query.get("redirect_uri") ?? ""
      if (!isAllowed(redirectUri)) return refuse("invalid_request")
      const target = new URL(redirectUri)
      const person = [...world.people.values()].find(({ id }) => id === body["user"])
      if (person) {
        const code = randomUUID()
        grants.set(code, {
          userId: person.id,
          challenge: query.get("code_challenge") ?? "",
          redirectUri,
          nonce: query.get("nonce") ?? undefined,
          expires: world.now() + CODE_LIFE_MS,
        })
        target.searchParams.set("code", code)
      } else {
        target.searchParams.set("error", "access_denied")
        target.searchParams.set("error_description", "The sign-in was cancelled.")
      }
      target.searchParams.set("state", query.get("state") ?? "")
      return HttpServerResponse.redirect(target)
    })

    const answerTokens = (userId: string, clientId: string, nonce?: string) => {
      const person = [...world.people.values()].find(({ id }) => id === userId)
      if (!person) return refuse("invalid_grant", 403)
      const claims = { iss: `${identityOrigin}/`, sub: userId, iat: seconds() }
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
      if (body["grant_type"] === "refresh_token") {
        const token = body["refresh_token"] ?? ""
        const claims = tokens.read(token)
        if (claims?.use !== "refresh" || spent.has(token)) return refuse("invalid_grant", 403)
        spent.add(token)
        return answerTokens(claims.sub, clientId)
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
      return isValid ? answerTokens(grant.userId, clientId, grant.nonce) : refuse("invalid_grant", 403)
    })
    const revoke = Effect.gen(function* () {
      const { token } = (yield* (yield* HttpServerRequest.HttpServerRequest).json) as { readonly token?: string }
      if (token) spent.add(token)
      return HttpServerResponse.empty({ status: 200 })
    })
    return Layer.mergeAll(
      HttpRouter.add("GET", "/authorize", askWho),
      HttpRouter.add("POST", "/authorize", decide),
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
