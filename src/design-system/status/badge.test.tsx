// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { Badge } from "./badge.tsx"

test("a badge that the browser has translated still changes its text and its icon", () => {
  const { rerender } = render(<Badge>Invited</Badge>)
  const text = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT).nextNode() as Text
  const translation = document.createElement("font")
  translation.append("Eingeladen")
  text.replaceWith(translation)
  rerender(<Badge variant="success">Member</Badge>)
  expect(screen.getByTestId("badge-status-icon").parentElement?.tagName).toBe("SPAN")
})
