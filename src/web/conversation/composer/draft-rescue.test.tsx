// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { unconfirmedMessages } from "../engine/message-delivery.ts"
import { DraftRescue } from "./draft-rescue.tsx"
import { keepUnsent, readKeptDraft } from "./kept-draft.ts"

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

test("a message that never arrived moves to a new thread too, with its file", async () => {
  const file = { contentRecordId: "terms", filename: "terms.pdf", extractedText: "Terms" }
  const sent = { id: "sent", content: "Who signs?", modality: "text", attachments: [file], afterReplyId: null } as const
  unconfirmedMessages("deleted").write([sent])
  const { registry } = await renderApp(<DraftRescue />, { at: "/workspaces/b/threads/deleted" })
  await until(() => toastText())
  expect(readKeptDraft(registry, "/newthread")).toMatchObject({ text: "Who signs?", files: [file] })
})
