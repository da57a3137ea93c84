// @vitest-environment happy-dom
import { join } from "node:path"
import { build, type Rolldown } from "vite"
import { expect, onTestFinished, test, vi } from "vitest"
import { setOnWindow } from "#testing/page.ts"
import { maskAddedElements } from "./masked-replay.ts"

const RECORDER = join(import.meta.dirname, "../node_modules/@amplitude/rrweb-record/dist/rrweb-record.js")

test("a session replay masks the attributes of an element that is added to the page", async () => {
  const { output } = (await build({
    configFile: false,
    logLevel: "silent",
    plugins: [maskAddedElements()],
    build: { ssr: RECORDER, write: false },
  })) as Rolldown.RolldownOutput
  const { record } = await import(`data:text/javascript;base64,${Buffer.from(output[0].code).toString("base64")}`)
  setOnWindow("DOMTokenList", Array) // Happy DOM has none, and the recorder looks for its methods.
  // The recorder looks for the DOM's own methods in a frame, which Happy DOM refuses to load.
  const page: { createElement: (tag: string) => HTMLElement } = document
  const createElement = page.createElement.bind(document)
  const creation = vi.spyOn(page, "createElement")
  creation.mockImplementation((tag) => createElement(tag === "iframe" ? "div" : tag))
  onTestFinished(() => {
    creation.mockRestore()
    document.body.replaceChildren()
  })
  const events: Array<unknown> = []
  onTestFinished(record({ emit: (event: unknown) => events.push(event), maskAttributeFn: () => "masked" }))

  const button = document.createElement("button")
  button.title = "jonas@ostrel.example"
  document.body.append(button)
  await expect.poll(() => JSON.stringify(events)).toContain('"title":"masked"')
  expect(JSON.stringify(events)).not.toContain("ostrel")
})
