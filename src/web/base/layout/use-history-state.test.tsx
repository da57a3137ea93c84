// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { useHistoryState } from "./use-history-state.ts"

const Search = () => {
  const [text, setText] = useHistoryState("search", "")
  return <input value={text} onChange={({ target }) => setText(target.value)} />
}
const field = () => screen.getByRole<HTMLInputElement>("textbox")

test("Back finds the state as it was left, and a new visit starts over", async () => {
  const { goTo, history } = await renderPage(null, { at: "/list", routes: { "/list": <Search />, "/item": null } })
  fireEvent.change(field(), { target: { value: "pilot" } })
  await goTo("/item")
  await act(async () => history.back())
  expect(field().value).toBe("pilot")
  await goTo("/item")
  await goTo("/list")
  expect(field().value).toBe("")
})

test("what is closed without a navigation, like a dialog, starts over", async () => {
  const { rerender } = await renderPage(<Search />)
  fireEvent.change(field(), { target: { value: "pilot" } })
  rerender(null)
  rerender(<Search />)
  expect(field().value).toBe("")
})
