/*
 * Decides who is calling and puts that person into the request's context. A bearer string is
 * resolved to a user id and then to a person, and the layer builds two middlewares on that lookup.
 * The regular one also refuses users whose access has ended and cuts their open streams, while the
 * reinstatement one lets them in. Both compare the desktop app's version with the minimum first.
 * Public endpoints use optionalCaller, which yields undefined where the middlewares would fail.
 */
import { Context, Effect, Layer, Redacted, Stream } from "effect"
import { HttpBody, HttpServerRequest, HttpServerResponse } from "effect/http"
import { UserId } from "#contract/common/identifiers.ts"
import { SessionEventsGroup } from "#web/api/account/session-events-group.ts"
import {
  AccessEndedRefusal,
  Authorization,
  CurrentUser,
  ReinstatementAuthorization,
  Unauthorized,
  UpgradeRequired,
} from "#web/api/common/authorization.ts"
import { Backend } from "./services.ts"

const refused = new Unauthorized({ message: "Sign in again." })
const accessEnded = new AccessEndedRefusal({ message: "Your access to your organization has ended." })

/** Streams are authorized only when they open, so this ends one when the user's access ends. */
const endStreamOn = (response: HttpServerResponse.HttpServerResponse, end: Effect.Effect<void>) => {
  // A body that isn't a stream passes through unchanged. A stream is rebuilt with its content type
  // and length, since replacing the body would otherwise lose them.
  const { body } = response
  if (body._tag !== "Stream") return response
  const stream = HttpBody.stream(Stream.interruptWhen(body.stream, end), body.contentType, body.contentLength)
  return HttpServerResponse.setBody(response, stream)
}

/**
 * Numeric collation compares runs of digits as numbers, so 1.10.0 is not below 1.9.0, as it would
 * be in a plain string comparison. Equal versions give 0 and are not below.
 */
const isBelow = (version: string, minimum: string) => version.localeCompare(minimum, "en", { numeric: true }) < 0

const userIdOf = ({ testSecret, tokens }: Backend["Service"], bearer: string): string | undefined => {
  const [kind, userId, secret] = bearer.split(":")
  if (kind === "eval-bypass") return secret === testSecret ? userId : undefined
  // A token that was issued for another use doesn't identify anyone here, even if it can be read.
  const claims = tokens.read(bearer)
  return claims?.use === "access" ? claims.sub : undefined
}

/**
 * A missing or empty id is replaced by a placeholder, so the lookup finds nobody instead of
 * UserId.make being given undefined.
 */
const personOf = (backend: Backend["Service"], bearer: string) =>
  backend.world.people.byId.get(UserId.make(userIdOf(backend, bearer) || "nobody"))

/** The signed-in user at a public endpoint. Undefined without a valid token, and for a user whose access has ended. */
export const optionalCaller = (backend: Backend["Service"]) =>
  Effect.map(HttpServerRequest.HttpServerRequest, ({ headers }) => {
    // The raw header still has its scheme, which is removed in any letter case. Without a header
    // the empty string is looked up.
    const person = personOf(backend, headers["authorization"]?.replace(/^Bearer /i, "") ?? "")
    return person && !backend.world.people.removedFrom.has(person.id) ? person : undefined
  })

export const AuthorizationLive = Layer.effectContext(
  Effect.gen(function* () {
    const backend = yield* Backend
    const { appOrigin, world } = backend
    /** Undefined for a browser. */
    const desktopVersion = Effect.map(
      HttpServerRequest.HttpServerRequest,
      ({ headers }) => headers["x-orvo-desktop-version"],
    )
    // Passes when the request has no version header or no minimum is set. Otherwise the refusal
    // carries the minimum and the download address, so the app can show both.
    const checkVersion = Effect.gen(function* () {
      const version = yield* desktopVersion
      const minimumVersion = world.minimumDesktopVersion
      if (version === undefined || minimumVersion === null || !isBelow(version, minimumVersion)) return
      const message = "This version of the app is no longer served."
      return yield* new UpgradeRequired({ minimumVersion, updateUrl: `${appOrigin}/download`, message })
    })
    // The version is checked before the credential, so an outdated app is told to upgrade even if
    // its token is no longer valid.
    const identify = Effect.fnUntraced(function* (credential: Redacted.Redacted) {
      yield* checkVersion
      return personOf(backend, Redacted.value(credential)) ?? (yield* refused)
    })
    const check = Authorization.of({
      bearer: Effect.fn(function* (handler, { credential, group }) {
        const user = yield* identify(credential)
        if (world.people.removedFrom.has(user.id)) return yield* accessEnded
        // Reached only after the checks above, so a refused request doesn't count as a sign of
        // life from the desktop app.
        if ((yield* desktopVersion) !== undefined) world.calls.desktopHeardAt.set(user.id, world.now())
        const response = yield* Effect.provideService(handler, CurrentUser, user)
        // The session stream stays open: it carries no content, and tells a removed user's windows about the removal.
        if (group.identifier === SessionEventsGroup.identifier) return response
        return endStreamOn(response, world.people.untilAccessEnds(user.id))
      }),
    })
    // Uses identify alone: there is no removal check and streams aren't cut, because these
    // endpoints must work for a user whose access has ended.
    const checkWithRemoved = ReinstatementAuthorization.of({
      bearer: (handler, { credential }) => Effect.provideServiceEffect(handler, CurrentUser, identify(credential)),
    })
    return Context.make(Authorization, check).pipe(Context.add(ReinstatementAuthorization, checkWithRemoved))
  }),
)
