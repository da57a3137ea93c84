import { expect, test } from "vitest"
import { logSafeUrl } from "../../common/log-safe-url.ts"
import { redactCredentials, redactProxy } from "./redaction.ts"

test.each([
  ["GET /invitations/by-token/abc123?tab=1", "GET /invitations/by-token/[redacted]?tab=<redacted>"],
  ["wss://h/Dictation/Stream/t1 closed", "wss://h/Dictation/Stream/[redacted] closed"],
  ["orvo://auth?code=c1&State=s1&page=2", "orvo://auth?code=<redacted>&State=<redacted>&page=<redacted>"],
  ["https://h/?code=&x=1#access_token=t)", "https://h/?code=<redacted>&x=<redacted>)"],
  ["https://h/?code=<redacted>&x=1", "https://h/?code=<redacted>&x=<redacted>"],
  ["(503 GET https://h/threads?q=layoffs+at%20Ostrel)", "(503 GET https://h/threads?q=<redacted>)"],
  ["/meetings?start=2026-03-10&end=2026-03-11&ended=1", "/meetings?start=2026-03-10&end=2026-03-11&ended=<redacted>"],
  ["got eyJhbGci.eyJzdWIi.c2ln-_, not keyJar", "got <redacted>, not keyJar"],
  ["sent Bearer abcdefgh.12345678== twice", "sent Bearer <redacted> twice"],
  ["bearer 123456789012345", "bearer 123456789012345"],
  ['{"refresh_token" : "r 1","name":"n"}', '{"refresh_token" : "<redacted>","name":"n"}'],
  ['{"refreshToken":"r1"}', '{"refreshToken":"<redacted>"}'],
  ['{"password":"cut off\n', '{"password":"<redacted>\n'],
  ["Authorization: Bearer abcdefgh12345678, accept: text", "Authorization: <redacted>, accept: text"],
  ["set-cookie: 'a=1, b=2' sent", "set-cookie: <redacted> sent"],
  ["token = t1 state=paused code=EPIPE pwd=p;x", "token = <redacted> state=paused code=EPIPE pwd=<redacted>;x"],
  ['Expected number, actual "Jo Doe"', "Expected number, actual <redacted>"],
])("%j is logged as %j", (text, masked) => {
  expect(redactCredentials(text)).toBe(masked)
})

test.each([
  ["PROXY jo:pw@proxy.example:80; DIRECT", "PROXY <redacted>@proxy.example:80; DIRECT"],
  ["HTTPS https://jo:pw@proxy.example/?key=k", "HTTPS https://<redacted>@proxy.example/?key=<redacted>"],
  ["PROXY proxy.example:80", "PROXY proxy.example:80"],
])("the proxy %j is shown as %j", (text, masked) => {
  expect(redactProxy(text)).toBe(masked)
})

test("only the host of a link is logged", () => {
  expect(["https://jo:pw@zoom.us:8443/j/1?pwd=x", "no link"].map(logSafeUrl)).toEqual([
    "zoom.us:8443",
    "<unparseable-url>",
  ])
})
