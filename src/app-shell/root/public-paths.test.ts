import { expect, test } from "vitest"
import { isPublicPath } from "./public-paths.ts"
import { parseQuery } from "./query.ts"

const CALLBACK = "/auth/data-sources/teams/callback"

test.each([
  ["/share", true],
  ["/share/token", true],
  ["/share/token/more", false],
  ["/invite/token/more", true],
  ["/invitations", false],
  ["/terms", false],
  ["/auth/google/callback", false],
  ["/auth/data-sources/onedrive/approval-error", true],
  [`${CALLBACK}?code=1`, false],
  [`${CALLBACK}/?admin_consent=true`, true],
  [`${CALLBACK}?admin_consent=true&code=1`, false],
  [`${CALLBACK}?admin_consent=true&state=mine`, false],
  [`${CALLBACK}?error=access_denied`, false],
  [`${CALLBACK}?error=access_denied&tenant=t&state=orgapproval-v1`, true],
])("%s is public: %s", (address, isPublic) => {
  const [path = "", query = ""] = address.split("?")
  expect(isPublicPath(path, parseQuery(query))).toBe(isPublic)
})
