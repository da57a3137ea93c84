// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from "./accordion.tsx"

const hiderOf = (text: string) => screen.getByText(text).closest("[data-collapse-content]")!
const findInPage = (text: string) => {
  fireEvent(hiderOf(text), new Event("beforematch", { bubbles: true }))
  hiderOf(text).removeAttribute("hidden")
}

test("a find-in-page match toggles only its own section, which hides again if its owner keeps it closed", async () => {
  const toggled: Array<string> = []
  render(
    <Accordion isOpen={() => false} toggle={(value) => toggled.push(value)}>
      <AccordionItem value="outer">
        <AccordionContent>
          <AccordionItem value="inner">
            <AccordionContent>Inner text</AccordionContent>
          </AccordionItem>
        </AccordionContent>
      </AccordionItem>
    </Accordion>,
  )
  findInPage("Inner text")
  expect(toggled).toEqual(["inner"])
  await expect.poll(() => hiderOf("Inner text").getAttribute("hidden")).toBe("until-found")
})

test("a disabled section can't be searched or toggled", () => {
  let toggles = 0
  render(
    <AccordionItem disabled open={false} onToggle={() => toggles++}>
      <AccordionTrigger count={2}>Tools</AccordionTrigger>
      <AccordionContent>Text</AccordionContent>
    </AccordionItem>,
  )
  expect(hiderOf("Text").getAttribute("hidden")).toBe("")
  fireEvent.click(screen.getByRole("button", { name: /Tools ?2/, expanded: false }))
  findInPage("Text")
  expect(toggles).toBe(0)
})

test("a part outside its parent component throws an error that names the parent", () => {
  expect(() => render(<AccordionItem />)).toThrow("AccordionItem must be used within <Accordion> unless controlled")
  expect(() => render(<AccordionTrigger />)).toThrow("AccordionTrigger/Content must be used within <AccordionItem>")
})
