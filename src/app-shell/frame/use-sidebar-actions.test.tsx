// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { configurePage } from "#testing/page.ts"
import { renderPage } from "#testing/render-app.tsx"
import { type Flags, FlagsContext } from "#web/base/flags/use-feature-flag.ts"
import { useSidebarActions } from "./use-sidebar-actions.tsx"

const LOADING: Flags = { variation: (_key, fallback) => fallback, isLoading: true, isOverdue: false }
const OVERDUE: Flags = { ...LOADING, isOverdue: true }
const loadedAs = (value: boolean): Flags => ({ variation: () => value, isLoading: false, isOverdue: false })

const Destination = () => {
  const { onAutomationsListClick } = useSidebarActions({ onDeleteThread() {}, onHelp() {}, onLogout() {} })
  return onAutomationsListClick ? "Automations" : "none"
}

test("until the flags have loaded, the sidebar lists the automations as at the last visit", async () => {
  configurePage({ HARNESS_FF_CLIENT_SDK_KEY: "key" })
  const visit = async (flags: Flags) => {
    const { container, unmount } = await renderPage(
      <FlagsContext value={flags}>
        <Destination />
      </FlagsContext>,
    )
    const shown = container.textContent
    unmount()
    return shown
  }
  const shown: Array<string> = []
  const visits = [LOADING, loadedAs(true), OVERDUE, LOADING, loadedAs(false), OVERDUE]
  for (const flags of visits) shown.push(await visit(flags))
  expect(shown).toEqual(["none", "Automations", "Automations", "Automations", "none", "none"])
})
