import { expect, test } from "vitest"
import { createdSourceItems } from "./source-items.ts"

test("a mail that was created without a subject can still be seen and opened", () => {
  const mail = { provider: "gmail", externalId: "1", snippet: null, url: null, wasCreated: true, kind: "item" } as const
  const titles = createdSourceItems([
    { ...mail, title: " " },
    { ...mail, externalId: "2", title: "Offer" },
  ]).map(({ title }) => title)
  expect(titles).toEqual(["(No title)", "Offer"])
})
