// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { renderApp } from "#testing/render-app.tsx"
import { renderComposer, write } from "./composer.fixture.tsx"
import { DraftRescue } from "./draft-rescue.tsx"
import { keepUnsent, readKeptDraft, rememberSentFiles } from "./kept-draft.ts"

test("only the deleted thread's draft moves to a new thread, not that of the thread which the user opens next", async () => {
  const { goTo, registry } = await renderApp(null, {
    routes: { "/threads/deleted": <DraftRescue />, "/threads/next": null },
  })
  keepUnsent(registry, "/threads/deleted", { text: "Who signs?", skill: null })
  keepUnsent(registry, "/threads/next", { text: "By when?", skill: null })
  await goTo("/threads/deleted")
  await goTo("/threads/next")
  const texts = ["/threads/deleted", "/threads/next", "/newthread"].map((path) => readKeptDraft(registry, path).text)
  expect(texts).toEqual(["", "By when?", "Who signs?"])
})

test("a message that was shown as failed moves to a new thread too, with its file", async () => {
  const { registry, rerender } = await renderComposer({ unsentText: "Who signs?" }, { at: "/threads/deleted" })
  write("By when?")
  const file = { id: "file", filename: "terms.pdf", error: null, contentRecordId: "terms", extractedText: "Terms" }
  rememberSentFiles("/threads/deleted", "Who signs?", [{ ...file, status: "ready" }])
  rerender(<DraftRescue />)
  const { files, text } = readKeptDraft(registry, "/newthread")
  expect([text, files.map(({ filename }) => filename)]).toEqual(["Who signs?\nBy when?", ["terms.pdf"]])
})
