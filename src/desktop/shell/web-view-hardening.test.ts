import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { ReceivedResponse, WebViewSession } from "../platform/web-view-session.ts"
import { inlineScriptCspHashes } from "./renderer-policy.ts"
import { hardenWebViews, resolveWebAppFile } from "./web-view-hardening.ts"

test.each([
  ["orvo://desktop/", "index.html"],
  ["orvo://desktop/threads/abc?tab=1", "index.html"],
  ["orvo://desktop/assets/main.js", "assets/main.js"],
  ["orvo://anything/assets/a%20b.js", "assets/a b.js"],
  ["orvo://desktop/..%2Fsecret.txt", undefined],
  ["orvo://desktop/..%2Fdist-other/secret.txt", undefined],
])("%s is served from %s", (url, file) => {
  expect(resolveWebAppFile("/app/dist", url)).toBe(file && join("/app/dist", file))
})

test("the policy allows exactly the page's own inline scripts", () => {
  const html = `<script src="a.js">ignored</script><SCRIPT type="x">let a
</SCRIPT><script>  </script>`
  expect(inlineScriptCspHashes(html)).toEqual(["'sha256-rBvGuBlJwGMF4O9K7jfqrurIBVIlQgAGOzlfwuINe2A='"])
})

let folder = ""
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "orvo-dist-"))
  writeFileSync(join(folder, "index.html"), "<script>let a</script>")
})
afterAll(() => rmSync(folder, { recursive: true }))

test("only the app's pages get the policy, and only the backend opens itself to them", () => {
  let rewrite: (response: ReceivedResponse) => Record<string, Array<string>> = () => ({})
  const session: WebViewSession = {
    serveScheme: () => {},
    rewriteHeaders: (rewriter) => (rewrite = rewriter),
    decidePermissions: () => {},
  }
  hardenWebViews({
    session,
    webAppFolder: folder,
    apiBaseUrl: "https://app.orvo.example/",
    respondWithFile: () => Promise.reject(new Error("not asked")),
  })
  const headers = { "access-control-allow-origin": ["*"] }
  expect(rewrite({ url: "orvo://desktop/", headers: {} })["Content-Security-Policy"]?.[0]).toContain(
    "connect-src 'self' https://app.orvo.example wss://app.orvo.example;",
  )
  expect(rewrite({ url: "https://app.orvo.example/api/v1/x", headers })).toEqual({
    "Access-Control-Allow-Origin": ["orvo://desktop"],
  })
  expect(rewrite({ url: "https://elsewhere.example/", headers })).toBe(headers)
})
