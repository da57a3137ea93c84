import { createHash } from "node:crypto"
import { expect, test } from "vitest"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { MARA, SUNNIVA } from "../world.ts"
import { decideConsent } from "./consent.fixture.ts"

const origin = "orvo://desktop"
const codeVerifier = "v".repeat(43)
const codeChallenge = createHash("sha256").update(codeVerifier).digest("base64url")
const GOOGLE_START = { payload: { integration: { name: "google-calendar", scopes: [] }, codeChallenge, origin } }
const OUTLOOK_START = { payload: { integration: { name: "microsoft-calendar", scopes: [] }, origin } }

const setUp = async () => {
  const web = await connectWeb()
  const signInByEmail = () => web.world.people.byId.set(SUNNIVA.id, { ...SUNNIVA, providerUserId: "auth0|1" })
  return { ...web, ...web.clientOf(SUNNIVA.id), signInByEmail }
}

test("Google's code works once, and only for the user and the verifier that started the flow", async () => {
  const { api, googleOAuth, microsoftOAuth, origin: backend } = await setUp()
  const consent = async () => {
    const { authUrl, state } = await run(googleOAuth.initiateGoogleOAuth(GOOGLE_START))
    expect(state.split("|")[1]).toBe(origin)
    return { ...(await decideConsent(backend, authUrl, "approve")), codeVerifier }
  }
  const complete = googleOAuth.completeGoogleOAuth

  const spoilt = await consent()
  expect(await refusalOf(complete({ payload: { ...spoilt, codeVerifier: "w".repeat(43) } }))).toBe("ConnectionFailed")
  expect(await refusalOf(complete({ payload: spoilt }))).toBe("ConnectionFailed")

  const payload = await consent()
  expect(await refusalOf(api.googleOAuth.completeGoogleOAuth({ payload }))).toBe("ConnectionFailed")
  await run(complete({ payload }))
  expect(await refusalOf(complete({ payload }))).toBe("ConnectionFailed")
  expect(await refusalOf(microsoftOAuth.initiateMicrosoftOAuth(OUTLOOK_START))).toBe("CalendarAlreadyConnected")

  await run(googleOAuth.disconnectGoogleOAuth({}))
  expect(await refusalOf(googleOAuth.disconnectGoogleOAuth({}))).toBe("NotConnected")
  expect(await refusalOf(microsoftOAuth.initiateMicrosoftOAuth(OUTLOOK_START))).toBe("MicrosoftConnectionNotOffered")
})

test("an Outlook attempt is superseded by the next, expires, fails on a wrong code, and is its user's alone", async () => {
  const { advance, clientOf, microsoftOAuth, signInByEmail } = await setUp()
  signInByEmail()
  const start = async () => ({ state: (await run(microsoftOAuth.initiateMicrosoftOAuth(OUTLOOK_START))).attempt.state })
  const observe = (payload: { state: string }) => run(microsoftOAuth.observeMicrosoftConnectAttempt({ payload }))
  const [first, second] = [await start(), await start()]
  advance(10 * 60_000)
  expect([(await observe(first)).phase, (await observe(second)).phase]).toEqual(["superseded", "expired"])

  const third = await start()
  const foreign = clientOf(MARA.id).microsoftOAuth.observeMicrosoftConnectAttempt({ payload: third })
  expect(await refusalOf(foreign)).toBe("MicrosoftConnectAttemptNotFound")
  await run(microsoftOAuth.completeMicrosoftOAuth({ payload: { ...third, code: "guessed" } }))
  await expect.poll(() => observe(third)).toMatchObject({ phase: "failed", failure: { reason: "exchange_rejected" } })
  expect(await run(microsoftOAuth.getMicrosoftOAuthStatus({}))).toMatchObject({ connected: false })
})
