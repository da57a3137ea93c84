// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { describe, expect, test } from "vitest"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPage } from "#testing/render-app.tsx"
import { DEFAULT_DOWNLOAD_URL } from "#web/api/client/force-upgrade.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { ForceUpgradeHost } from "./force-upgrade-host.tsx"
import { UpdateNoticesHost } from "./update-notices-host.tsx"

const AUTO = { mode: "auto-stage", version: null, stagedVersion: "2.0.0" }
const MANAGED = { mode: "managed-install", version: "2.0.0", stagedVersion: null }
const INFO = { version: "2.0.0", releaseNotes: "", downloadUrl: "" }

const start = async (known: object, answers = {}) => {
  const main = installMainProcess({
    "update:available-get": known,
    "update:permission-blocked": { blocked: false },
    ...answers,
  })
  const page = await renderPage([<ForceUpgradeHost key="a" />, <UpdateNoticesHost key="b" />])
  return { ...main, ...page }
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name })
const click = (name: string) => act(async () => button(name).click())
const shownText = () => screen.getByRole("alertdialog").textContent

describe("the update notices", () => {
  test("offer a version that was staged before the page loaded, and say when a recording blocks its install", async () => {
    const [events, answer] = [recordAnalytics(), Promise.withResolvers()]
    const main = await start(AUTO, { "update:install": answer.promise })
    expect(shownText()).toContain("Version 2.0.0 installs on next restart.")
    expect(document.activeElement).toBe(screen.getByRole("alertdialog"))

    await click("Install update and restart app")
    expect(button("Install update and restart app")).toMatchObject({ disabled: true, textContent: "Installing..." })
    await act(async () => answer.resolve({ status: "recording-active" }))
    expect(shownText()).toContain("so it didn't restart")
    expect(events).toEqual([["desktop.restart.blocked_by_recording", { trigger: "update_install" }]])

    await click("Dismiss update notification")
    await main.push("update:checking")
    await main.push("update:check-settled")
    expect(shownText()).toContain("installs on next restart")
  })

  test("leave the focus in a text field", async () => {
    const main = await start({ ...AUTO, stagedVersion: null })
    const field = document.body.appendChild(document.createElement("textarea"))
    field.focus()
    await main.push("update:ready", INFO)
    expect([shownText()?.includes("Update ready"), document.activeElement]).toEqual([true, field])
    field.remove()
  })

  test("follow a managed install through its download to a failure and its retry", async () => {
    const events = recordAnalytics()
    const main = await start(MANAGED, {
      "update:managed-install": { status: "in-flight" },
      "update:retry-install": { status: "retrying" },
    })
    await click("Download and install update now")
    screen.getByRole("status", { name: "Downloading update" })
    await main.push("update:install-failed", INFO)
    await click("Retry update install")
    expect(main.sentOn("update:retry-install")).toEqual([{}])
    expect(events).toEqual([
      [
        "desktop.auto.update.managed_install_clicked",
        { app_version: "1.2.3", offered_version: "2.0.0", source: "notice" },
      ],
    ])
  })

  test("track a machine that blocks updates only once", async () => {
    const events = recordAnalytics()
    const main = await start(AUTO, { "update:permission-blocked": { blocked: true } })
    await main.push("update:permission-blocked-changed")
    expect(shownText()).toContain("Update couldn't be installed")
    expect(events).toHaveLength(1)
  })
})

describe("Update required", () => {
  const RAISED = [
    "force-upgrade:raised",
    { appVersion: "1.2.3", minimumVersion: "2.0.0", updateUrl: "ftp://x.example" },
  ] as const

  test("replaces the notices, tells the updater, and leads only to a web address", async () => {
    const main = await start(AUTO)
    await main.push(...RAISED)
    expect(screen.getAllByRole("alertdialog", { hidden: true })).toHaveLength(1)
    expect(screen.queryByRole("button")).toBeNull()
    expect(document.activeElement?.getAttribute("href")).toBe(DEFAULT_DOWNLOAD_URL)
    expect(main.channels()).toEqual([
      "update:available-get",
      "update:permission-blocked",
      "force-upgrade:report",
      "update:check-now",
    ])
    main.unmount()
    expect(main.listenerCount()).toBe(0)
  })

  test("installs in the app where that is managed, and says how it goes", async () => {
    const statuses = ["recording-active", "started"]
    const main = await start(MANAGED, { "update:managed-install": () => ({ status: statuses.shift() }) })
    await main.push(...RAISED)
    const status = () => screen.queryByRole("status")?.textContent
    expect([document.activeElement, status()]).toEqual([button("Install now"), undefined])

    await click("Install now")
    expect(status()).toContain("A recording is in progress")
    await click("Install now")
    act(() => button("Install now").blur())
    await main.push("update:downloading")
    expect([button("Downloading update…").disabled, status()]).toEqual([true, undefined])
    fireEvent.keyDown(document.body, { key: "Tab", shiftKey: true })
    expect(document.activeElement).toBe(screen.getByRole("link"))

    await main.push("update:check-failed")
    expect(status()).toContain("couldn't be checked for or downloaded")
    await main.push("update:ready", INFO)
    expect(status()).toBe("Orvo 2.0.0 is downloaded. Install now finishes the update.")
  })
})
