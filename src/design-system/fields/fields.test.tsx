// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react"
import { createRef } from "react"
import { expect, test } from "vitest"
import { AttachmentChip } from "../content/attachment-chip.tsx"
import { Checkbox, CheckboxFieldContext } from "../controls/checkbox.tsx"
import { Input } from "./input.tsx"
import { RadioGroup, RadioGroupItem } from "../controls/radio-group.tsx"
import { TextField, type TextFieldProps } from "./text-field.tsx"

test("an error takes the place of the help text, also in the field's description", () => {
  const field = (error: string) => (
    <TextField id="site" label="Website" optional aria-describedby="intro" helpText="Your own." error={error} />
  )
  const { rerender } = render(field(""))
  const input = screen.getByRole("textbox", { name: "Website (optional)" })
  const state = () => [input.getAttribute("aria-describedby"), input.getAttribute("aria-invalid")]
  expect(state()).toEqual(["intro site-help", null])
  rerender(field("Not an address."))
  expect(state()).toEqual(["intro site-error", "true"])
  expect(screen.queryByText("Your own.")).toBeNull()
})

test.each<Partial<TextFieldProps>>([{ value: "pilot" }, { defaultValue: "pilot" }])(
  "clearing a search with %j reports the empty text and keeps the caret",
  (props) => {
    const changes: Array<string> = []
    const ref = createRef<HTMLInputElement>()
    render(
      <TextField
        ref={ref}
        type="search"
        label="Search"
        onChange={({ target }) => changes.push(target.value)}
        {...props}
      />,
    )
    const clear = screen.getByRole("button", { name: "Clear search" })
    expect(fireEvent.mouseDown(clear)).toBe(false)
    fireEvent.click(clear)
    expect(changes).toEqual([""])
    expect(document.activeElement).toBe(ref.current)
    expect(clear.isConnected).toBe("value" in props)
  },
)

test.each([
  { props: { defaultValue: "a" }, key: {}, passes: false, text: "" },
  { props: { defaultValue: "" }, key: {}, passes: true, text: "" },
  { props: { defaultValue: "" }, key: { repeat: true }, passes: false, text: "" },
  { props: { defaultValue: "a" }, key: { repeat: true }, passes: false, text: "a" },
  { props: { defaultValue: "a" }, key: { isComposing: true }, passes: true, text: "a" },
  { props: { defaultValue: "a", readOnly: true }, key: {}, passes: true, text: "a" },
  { props: { defaultValue: "a", type: "text" }, key: {}, passes: true, text: "a" },
])("Escape $key in a field with $props passes: $passes", ({ props, key, passes, text }) => {
  let hasPassed = false
  render(<TextField type="search" label="Search" onKeyDown={() => (hasPassed = true)} {...props} />)
  const input = screen.getByLabelText<HTMLInputElement>("Search")
  fireEvent.keyDown(input, { key: "Escape", ...key })
  expect([hasPassed, input.value]).toEqual([passes, text])
})

test("a press on the frame focuses the input, one on the trailing slot does not", () => {
  render(<Input leading="https://" trailing={<button>Paste</button>} />)
  fireEvent.mouseDown(screen.getByText("Paste"))
  expect(document.activeElement).toBe(document.body)
  fireEvent.mouseDown(screen.getByText("https://"))
  expect(document.activeElement).toBe(screen.getByRole("textbox"))
})

const INVALID = { invalid: true, errorId: "why" }

test("a click on its label toggles a checkbox, which is described by its help text and its field's error", () => {
  const changes: Array<boolean> = []
  render(
    <CheckboxFieldContext value={INVALID}>
      <Checkbox label="Accept" description="All of it." onCheckedChange={(checked) => changes.push(checked)} />
      <p id="why">Required.</p>
    </CheckboxFieldContext>,
  )
  const box = screen.getByRole("checkbox", { name: "Accept", description: "All of it. Required." })
  fireEvent.click(screen.getByText("Accept"))
  fireEvent.click(box)
  expect([changes, box.getAttribute("aria-invalid")]).toEqual([[true, false], "true"])
})

test("a radio group and its choices are named by their labels and described by their help texts", () => {
  render(
    <RadioGroup label="Role" description="For the team." error="Choose one.">
      <RadioGroupItem value="admin" label="Admin" description="Can invite." />
    </RadioGroup>,
  )
  const group = screen.getByRole("radiogroup", { name: "Role", description: "For the team. Choose one." })
  expect(group.getAttribute("aria-invalid")).toBe("true")
  expect(group.contains(screen.getByRole("radio", { name: "Admin", description: "Can invite." }))).toBe(true)
})

test.each([true, false])(
  "a click that removes an attachment doesn't reach the elements around it; keeps the field's focus: %s",
  (keepFieldFocus) => {
    const calls: Array<string> = []
    render(
      <AttachmentChip
        label="Notes"
        keepFieldFocus={keepFieldFocus}
        onClick={() => calls.push("open")}
        onRemove={() => calls.push("remove")}
      />,
    )
    const button = screen.getByRole("button", { name: "Remove Notes" })
    expect(fireEvent.mouseDown(button)).toBe(!keepFieldFocus)
    fireEvent.click(button)
    expect(calls).toEqual(["remove"])
  },
)
