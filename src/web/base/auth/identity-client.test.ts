import { expect, test, vi } from "vitest"
import { type IdentityClient, sharingTokenAttempts } from "./identity-client.ts"

const startEarly = (firstAttempt: () => Promise<string>) => {
  const getTokenSilently = vi.fn<() => Promise<string>>(async () => "token").mockImplementationOnce(firstAttempt)
  const client = { getTokenSilently, loginWithPopup: async () => {} } as Partial<IdentityClient> as IdentityClient
  return sharingTokenAttempts(client, { startNow: true })
}

test("the first requests share the early attempt, even if it has already failed, and later ones try again", async () => {
  const client = startEarly(() => Promise.reject(new Error("login_required")))
  await new Promise((resolve) => setTimeout(resolve))
  const first = await Promise.allSettled([client.getTokenSilently(), client.getTokenSilently()])
  expect(first.map(({ status }) => status)).toEqual(["rejected", "rejected"])
  expect(await client.getTokenSilently()).toBe("token")
})

test("a sign-in doesn't wait for an attempt from before it", async () => {
  const client = startEarly(() => new Promise(() => {}))
  await client.loginWithPopup()
  expect(await client.getTokenSilently()).toBe("token")
})
