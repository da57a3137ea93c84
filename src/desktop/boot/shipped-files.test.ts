import { Effect } from "effect"
import { expect, test } from "vitest"
import { assertOverlayRendererPresent } from "./shipped-files.ts"

test("a build without the overlay page doesn't start", () => {
  const { message } = Effect.runSync(Effect.flip(assertOverlayRendererPresent("overlay", () => false)))
  expect(message).toMatch(/^Overlay renderer file missing at overlay.index\.html\. /)
})
