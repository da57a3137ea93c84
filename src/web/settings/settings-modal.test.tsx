// @vitest-environment happy-dom
import { act, fireEvent, render, renderHook, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { freshAtoms } from "#testing/atoms.tsx"
import { recordConsole } from "#testing/page.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { ROUTABLE_SETTINGS_SECTIONS } from "./section-ids.ts"
import { groupSettingsSections, orderSettingsSections, type SettingsSection } from "./section-registry.ts"
import { useLeaveSettingsAfter, useSettingsModal } from "./settings-modal-state.ts"
import { SettingsModal } from "./settings-modal.tsx"

const SECTIONS = ROUTABLE_SETTINGS_SECTIONS.toReversed().map((id): SettingsSection => ({
  id,
  label: id,
  icon: "ph:user",
  component: () => {
    if (id === "personality") throw new Error("broken")
    return <h4>{id}</h4>
  },
}))

test.each([
  ["standard", ["Plan: llm-usage", "null: developer"]],
  ["team-admin", ["Organization: organization-general members llm-usage", "null: developer"]],
  ["team-member", ["Team: members llm-usage", "null: developer"]],
] as const)("the groups of the persona %s", (persona, own) => {
  const groups = groupSettingsSections(orderSettingsSections(SECTIONS), persona)
  expect(groups.map(({ label, sections }) => `${label}: ${sections.map(({ id }) => id).join(" ")}`)).toEqual([
    "You: general",
    "Calls: meetings live-call-suggestions",
    "Customize: skills connectors assistants personality",
    ...own,
  ])
})

const Detail = ({ provider }: { readonly provider: string }) => <h4>{provider}</h4>

const Host = () => {
  const { state, closeSettings } = useSettingsModal()
  return (
    <SettingsModal
      open={state.open}
      onOpenChange={closeSettings}
      initialSection={state.section}
      detailRequest={state.detail}
      sections={SECTIONS}
      defaultDetailContent={Detail}
      connectorRequestCard={<p>Missing a connector?</p>}
    />
  )
}

const showDialog = () => {
  const wrapper = freshAtoms()
  render(<Host />, { wrapper })
  return renderHook(useSettingsModal, { wrapper }).result.current
}

const shownPane = () => screen.getByRole("heading", { level: 4 }).textContent
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }))

test("the request card is shown beside the connectors directory only", () => {
  const { openConnectorDetail, openSettings } = showDialog()
  const hasCard = () => screen.queryByText("Missing a connector?") !== null
  act(() => openSettings("skills"))
  expect(hasCard()).toBe(false)
  act(() => openConnectorDetail("linear"))
  expect(hasCard()).toBe(false)
  press("Back to connectors")
  expect(hasCard()).toBe(true)
})

test("each opening starts at the section asked for, if this user has it, and is reported once", () => {
  const events = recordAnalytics()
  const { openSettings } = showDialog()
  act(() => openSettings("skills"))
  press("meetings")
  expect(shownPane()).toBe("meetings")
  press("Close settings")
  act(() => openSettings("members"))
  expect(shownPane()).toBe("general")
  act(() => openSettings("assistants"))
  expect(shownPane()).toBe("assistants")
  expect(events).toEqual([
    ["settings.page.viewed", { tab: "skills" }],
    ["settings.page.viewed", { tab: "general" }],
  ])
})

test("a connector's detail opens for each request, and choosing a section closes it", () => {
  const { openConnectorDetail } = showDialog()
  act(() => openConnectorDetail("slack"))
  expect(shownPane()).toBe("slack")
  press("skills")
  press("connectors")
  expect(shownPane()).toBe("connectors")
  act(() => openConnectorDetail("slack"))
  expect(shownPane()).toBe("slack")
})

test("a pane that fails leaves the others working", () => {
  recordConsole("error")
  const { openSettings } = showDialog()
  act(() => openSettings("personality"))
  screen.getByText(/personality could not be loaded/)
  press("skills")
  expect(shownPane()).toBe("skills")
})

test.each([
  ["closes the dialog", { isReopened: false, path: "" }, false],
  ["spares one that was opened anew", { isReopened: true, path: "" }, true],
  ["spares it when the page is elsewhere", { isReopened: false, path: "elsewhere" }, true],
])("a step that leads out of the settings %s", async (_, { isReopened, path }, staysOpen) => {
  const { result } = await renderPageHook(() => ({ ...useSettingsModal(), leaveAfter: useLeaveSettingsAfter() }))
  const { closeSettings, leaveAfter, openSettings } = result.current
  act(() => openSettings())
  const step = async () => {
    await Promise.resolve()
    if (isReopened) closeSettings()
    openSettings("skills")
  }
  await act(async () => leaveAfter(step, location.pathname + path))
  expect(result.current.state.open).toBe(staysOpen)
})
