import type { Page } from "playwright-core"
import type { Thread } from "#local/backend/threads/thread-store.ts"
import { MARA } from "#local/backend/world.ts"
import { benchSteps, nextFrame } from "./support/main-thread.ts"
import { type WebApp, withWebApp } from "./support/web-app.ts"

const MESSAGES = 500
const REPLY_LENGTH = 20_000
const MEASURED_TOKENS = 200

/** Some 950 characters with each kind of block that a reply may hold. */
const section = (number: number): string => `## ${number}. Where the renewal stands

Vessim Freight has **two open questions**: who signs, and what happens to the pilot's data. Ada asked for both in
writing, and [the call's summary](https://example.com/summary) has her exact words.

- **Price:** last year's, if they sign before the end of the quarter
- **Seats:** 40 now, and 25 more once the second depot has moved
  - The depot in Tarn moves first
- **Security:** their review needs the list of subprocessors

| Step | Owner | Due |
| --- | --- | --- |
| Send the offer | Mara | Monday |
| Answer the security questions | Idris | Wednesday |
| Agree on the rollout | Ada | Friday |

1. Write to Ada today, and say that the offer comes on Monday.
2. Ask Idris for the list.

\`\`\`
Subject: The pilot's next steps
Hi Ada, as promised, here is what we agreed on.
\`\`\`

> "If the data stays in the region, I can sign it myself."

`

const LONG_REPLY = Array.from({ length: Math.ceil(REPLY_LENGTH / 900) }, (_, index) => section(index + 1))
  .join("")
  .slice(0, REPLY_LENGTH)

const SHORT_REPLY = `Ada signs, once two things are settled:

- **Price:** last year's, if she signs before the end of the quarter
- **Data:** it stays in the region

I can draft the offer now, or wait until Idris has answered the security questions.`

const openThread = async (page: Page, thread: Thread) => {
  await page.goto(`/threads/${thread.id}`)
  await page.getByRole("log").waitFor()
  const loadOlder = page.getByRole("button", { name: "Load older messages" })
  while ((await loadOlder.count()) > 0) {
    await loadOlder.click()
    await page.getByText("Loading…").waitFor({ state: "detached" })
    await nextFrame(page)
  }
}

/** The tokens reach the page one by one, from a reply that was already under way when the thread was opened. */
const benchReply = async ({ backend, page }: WebApp) => {
  const { assistant, threads } = backend.world
  const thread = threads.add({ ownerId: MARA.id, title: "A long reply" })
  threads.addMessage(thread, { role: "user", content: "Where does every renewal stand?" })
  const reply = assistant.beginGeneration(thread.id)
  const tokens = LONG_REPLY.match(/\s*\S+\s*?/g)!
  const emit = (content: string) => reply.emit({ _tag: "token", content })
  emit(tokens.slice(0, -MEASURED_TOKENS).join(""))
  await openThread(page, thread)
  await page.getByRole("heading", { name: /^20/ }).waitFor()

  await benchSteps(page, {
    title: `A reply of ${REPLY_LENGTH} characters, near its end`,
    rounds: MEASURED_TOKENS,
    steps: { "a token": async (round) => emit(tokens.at(round - MEASURED_TOKENS)!) },
  })
  reply.end({ _tag: "canceled" })
}

const typeLetter = (page: Page) => () => page.keyboard.press("a")

const benchLongThread = async ({ backend, page }: WebApp) => {
  const { threads } = backend.world
  const thread = threads.add({ ownerId: MARA.id, title: "A long thread" })
  for (let index = 0; index < MESSAGES / 2; index++) {
    threads.addMessage(thread, { role: "user", content: `Where does renewal ${index} stand?` })
    threads.addMessage(thread, { role: "assistant", content: index % 5 === 0 ? section(index) : SHORT_REPLY })
  }
  await openThread(page, thread)
  await page.getByRole("textbox", { name: "Message input" }).click()
  await benchSteps(page, { title: `A thread of ${MESSAGES} messages`, steps: { "a keystroke": typeLetter(page) } })
  await page.mouse.move(700, 300)
  await benchSteps(page, {
    title: `A thread of ${MESSAGES} messages, scrolled up`,
    rounds: 100,
    steps: { "a frame of scrolling": () => page.mouse.wheel(0, -300) },
  })
}

/** What a keystroke costs by itself. */
const benchPlainField = async ({ page }: WebApp) => {
  await page.setContent("<textarea></textarea>")
  await page.locator("textarea").click()
  await benchSteps(page, { title: "An empty page with a text field", steps: { "a keystroke": typeLetter(page) } })
}

/** The thread screen of the built web app. */
export const benchConversation = (): Promise<void> =>
  withWebApp(async (app) => {
    await benchPlainField(app)
    await app.signIn()
    await benchReply(app)
    await benchLongThread(app)
  })
