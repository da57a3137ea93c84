// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { copyToClipboard } from "./clipboard.ts"
import { installDesktop, recordConsole, setOnWindow } from "#testing/page.ts"

/**
 * `copyToClipboard` returns nothing and reports only through its callbacks, so the promise
 * resolves with the name of the one that ran.
 */
const copy = (text: string) =>
  new Promise((resolve) =>
    copyToClipboard(
      text,
      () => resolve("copied"),
      () => resolve("failed"),
    ),
  )

test("in the desktop app the main process copies, and an empty text isn't copied", async () => {
  const { sent } = installDesktop()
  // If this were sent, it would come before "hello" in `sent`.
  copyToClipboard("")
  expect(await copy("hello")).toBe("copied")
  expect(sent).toEqual([["clipboard:write", { text: "hello" }]])
})

test("a page without a clipboard reports a failure", async () => {
  const warnings = recordConsole("warn")
  // Reading `writeText` of the absent clipboard throws inside an async function, which makes it a
  // rejection.
  setOnWindow("navigator", {})
  expect(await copy("hello")).toBe("failed")
  expect(warnings[0]?.[0]).toBe("Clipboard API write failed")
})
