// @vitest-environment happy-dom
import { afterEach, expect, test } from "vitest"
import {
  LAST_LOGIN_METHOD_COOKIE,
  loginProviderFromUserId,
  readLastLoginMethod,
  rememberLoginMethod,
} from "./login-method.ts"

// The tests share one document. Deleting the cookie takes the same path that it was written with.
afterEach(() => void (document.cookie = `${LAST_LOGIN_METHOD_COOKIE}=;path=/;max-age=0`))

test("the last method is remembered, and nothing else is read as one", () => {
  rememberLoginMethod("email")
  rememberLoginMethod("google")
  expect(readLastLoginMethod()).toBe("google")
  // The cookie is found, but "sso" is none of the known methods, so the result is null.
  document.cookie = `${LAST_LOGIN_METHOD_COOKIE}=sso;path=/`
  expect(readLastLoginMethod()).toBeNull()
})

// Only the text before the first "|" counts. With no separator, or with nothing before it, the
// answer is "other".
test.each([
  ["waad|1|2", "microsoft"],
  ["auth0|1", "email"],
  ["google-oauth2", "other"],
  ["|auth0", "other"],
])("%s came through %s", (id, provider) => expect(loginProviderFromUserId(id)).toBe(provider))
