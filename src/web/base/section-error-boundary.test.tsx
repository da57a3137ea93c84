// @vitest-environment happy-dom
import { render } from "@testing-library/react"
import { expect, test } from "vitest"
import { recordConsole } from "#testing/page.ts"
import { SectionErrorBoundary } from "./section-error-boundary.tsx"

const Broken = () => {
  throw new Error("broken")
}

test("a section that throws shows an error with its name, and the sections around it stay", () => {
  const errors = recordConsole("error")
  const { container } = render(
    <>
      Before.
      <SectionErrorBoundary sectionName="Skills">
        <Broken />
      </SectionErrorBoundary>
    </>,
  )
  expect(container.textContent).toBe("Before.Skills could not be loaded. Please try refreshing the page.")
  expect(errors.map(([tag]) => tag)).toContain("[SectionErrorBoundary: Skills]")
})
