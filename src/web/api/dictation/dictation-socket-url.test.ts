import { expect, test } from "vitest"
import { dictationSocketUrl } from "./dictation-socket-url.ts"

test.each([
  ["", "https://app.example/threads/1", "wss://app.example/api/v1/dictation/stream/a%2Fb"],
  ["http://127.0.0.1:4800//", "https://app.example/", "ws://127.0.0.1:4800/api/v1/dictation/stream/a%2Fb"],
  ["", "orvo://app/", null],
  ["https://[", "https://app.example/", null],
])("with the base %j on %s the socket is at %s", (baseUrl, pageUrl, address) => {
  expect(dictationSocketUrl("a/b", baseUrl, pageUrl)).toBe(address)
})
