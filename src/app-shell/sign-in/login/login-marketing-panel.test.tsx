// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { configurePage } from "#testing/page.ts"
import { LoginMarketingPanel } from "./login-marketing-panel.tsx"

test("without a customer or an auditor in the deployment's settings, neither a quote nor a certification shows", () => {
  const { container } = render(<LoginMarketingPanel />)
  expect([screen.queryByRole("figure"), screen.queryByRole("img")]).toEqual([null, null])
  expect(container.textContent).not.toMatch(/compliant/)
})

test("the customer and the auditor of the deployment's settings are shown", () => {
  configurePage({ TESTIMONIAL_QUOTE: "It helps.", TESTIMONIAL_ATTRIBUTION: "Noor", COMPLIANCE_AUDITOR: "Audit Ltd" })
  render(<LoginMarketingPanel />)
  expect(screen.getByRole("figure").textContent).toMatch(/It helps\.Noor$/)
  expect(screen.getAllByRole("img").map((seal) => seal.getAttribute("aria-label"))).toEqual([
    "AICPA SOC",
    "AICPA SOC 2",
    "GDPR",
    "ISO 27001 certified by Audit Ltd",
    "ISO 42001 certified by Audit Ltd",
  ])
})
