/*
 * Tests how the wrapped client treats a token attempt that began before any request. Each test
 * scripts the fake client's first token call and lets later calls return "token", so the result
 * shows which attempt answered.
 */
import { expect, test, vi } from "vitest"
import { type IdentityClient, sharingTokenAttempts } from "./identity-client.ts"

const startEarly = (firstAttempt: () => Promise<string>, loginWithPopup = async () => {}) => {
  const getTokenSilently = vi.fn<() => Promise<string>>(async () => "token").mockImplementationOnce(firstAttempt)
  const client = { getTokenSilently, loginWithPopup } as Partial<IdentityClient> as IdentityClient
  return sharingTokenAttempts(client, { startNow: true })
}

test("the first requests share the early attempt, even if it has already failed, and later ones try again", async () => {
  const client = startEarly(() => Promise.reject(new Error("login_required")))
  // The timer fires after pending promise callbacks, so the attempt has already rejected when the
  // first requests arrive.
  await new Promise((resolve) => setTimeout(resolve))
  const first = await Promise.allSettled([client.getTokenSilently(), client.getTokenSilently()])
  expect(first.map(({ status }) => status)).toEqual(["rejected", "rejected"])
  expect(await client.getTokenSilently()).toBe("token")
})

test("a sign-in doesn't wait for an attempt from before it", async () => {
  // This attempt never settles: if the sign-in didn't drop it, the request below would hang.
  const client = startEarly(() => new Promise(() => {}))
  await client.loginWithPopup()
  expect(await client.getTokenSilently()).toBe("token")
})

test("a request for a token waits until the popup of a sign-in has closed", async () => {
  const popup = Promise.withResolvers<void>()
  const client = startEarly(
    async () => "from before the popup",
    () => popup.promise,
  )
  const login = client.loginWithPopup()
  // Asked while the popup is open. The failed sign-in still discards the early attempt, so a
  // second call answers.
  const token = client.getTokenSilently()
  popup.reject(new Error("cancelled"))
  await expect(login).rejects.toThrow("cancelled")
  expect(await token).toBe("token")
})
