// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from "@testing-library/react"
import type { ElementType } from "react"
import { describe, expect, onTestFinished, test, vi } from "vitest"
import { RenameDialog } from "#design-system/dialogs/rename-dialog.tsx"
import { installMainProcess } from "#testing/main-process.ts"
import { recordConsole } from "#testing/page.ts"
import { renderPage, renderPageHook } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import { raiseForceUpgrade } from "#web/api/client/force-upgrade.ts"
import { listenForDeepLinks } from "./deep-link-inbox.ts"
import { ExternalLinkConfirmHost } from "./external-link-confirm-host.tsx"
import { splitUrlApex } from "./url-apex.ts"
import { useDeepLinkNavigation } from "./use-deep-link-navigation.ts"

// The last column is the length of the history. Two entries mean that the link was added to it.
// One means that the link replaced the current page or was ignored, and the address tells which:
// "//evil.example" and 7 leave "/home" in place.
test.each([
  ["/home", "/threads/a?tab=notes#end", "/threads/a?tab=notes#end", 2],
  ["/home", "/settings?tab=skills", "/settings?tab=skills", 2],
  ["/settings", "/settings?tab=skills", "/settings?tab=skills", 1],
  ["/home", "/auth/google/callback?code=c&state=s", "/auth/google/callback?code=c&state=s", 1],
  ["/home", "/auth/google/callback", "/auth/google/callback", 2],
  ["/home", "/auth/data-sources/crm/callback?code=c", "/auth/data-sources/crm/callback?code=c", 2],
  ["/home", "//evil.example", "/home", 1],
  ["/home", 7, "/home", 1],
])("from %s, a deep link to %s that came before any view leads to %s", async (from, path, address, entries) => {
  const main = installMainProcess()
  onTestFinished(listenForDeepLinks()!)
  // Pushed before the hook is rendered, so the link has to wait in the inbox.
  await main.push("deep-link:navigate", { path })
  const { history } = await renderPageHook(useDeepLinkNavigation, { at: from })
  expect([history.location.href, history.length]).toEqual([address, entries])
})

const EmptyDialog = () => (
  <RenameDialog open currentName="" entityLabel="workspace" onConfirm={() => {}} onOpenChange={() => {}} />
)

test("the caller starts the navigations that lead away from the settings, unless the user is writing there", async () => {
  const main = installMainProcess()
  onTestFinished(listenForDeepLinks()!)
  // The mock never calls `navigate`, so an unchanged address shows that the hook left the
  // navigation to its caller.
  const leave = vi.fn<(navigate: () => Promise<void>, pathname: string) => void>()
  const { history } = await renderPageHook(() => useDeepLinkNavigation(leave), { at: "/home" })
  await main.push("deep-link:navigate", { path: "/threads/a?tab=notes" })
  expect([history.location.href, leave.mock.lastCall?.[1]]).toEqual(["/home", "/threads/a"])
  await main.push("deep-link:navigate", { path: "/settings" })
  // A link within the settings doesn't lead away from them, so `leave` isn't called a second time.
  expect([history.location.href, leave.mock.calls.length]).toEqual(["/settings", 1])

  render(<EmptyDialog />)
  screen.getByRole("textbox").focus()
  await main.push("deep-link:navigate", { path: "/threads/b" })
  // The focused field of a dialog counts as writing although it is empty. The link still opens,
  // but without `leave`, whose count stays at 1.
  expect([history.location.href, leave.mock.calls.length]).toEqual(["/threads/b", 1])
})

// The first row keeps the focus and removes the text, the second does the reverse. The third has
// an empty field in a dialog, where only the focus can count.
test.each([
  ["text field is emptied", "textarea", (field: HTMLInputElement): void => void (field.value = "")],
  ["text field loses the focus", "input", (field: HTMLInputElement): void => field.blur()],
  ["dialog's field loses the focus", EmptyDialog, (field: HTMLInputElement): void => field.blur()],
] as const)(
  "a call that begins while the user is writing opens its thread, without closing the settings, once the %s",
  async (_, Field: ElementType, finish) => {
    const [main, advance] = [installMainProcess(), stopClock()]
    onTestFinished(listenForDeepLinks()!)
    const leave = vi.fn<() => void>()
    // `EmptyDialog` takes no props, so its field stays empty in spite of this value.
    const beside = <Field defaultValue="Half a sen" />
    const { history } = await renderPageHook(() => useDeepLinkNavigation(leave), { at: "/home", beside })
    const field = screen.getByRole<HTMLInputElement>("textbox")
    field.focus()
    await main.push("deep-link:navigate", { path: "/threads/a?sessionId=s", isUnasked: true })
    // Long enough to show that the link is held back, but within the 15 s after which it would be
    // given up.
    await advance(5000)
    expect(history.location.href).toBe("/home")
    finish(field)
    await advance(1000)
    expect([history.location.href, leave.mock.calls.length]).toEqual(["/threads/a?sessionId=s", 0])
  },
)

test("an unsaved draft can block a link that the user opens, but not the navigation to a starting call", async () => {
  const main = installMainProcess()
  onTestFinished(listenForDeepLinks()!)
  const { history } = await renderPageHook(useDeepLinkNavigation, { at: "/home" })
  // This blocker refuses every navigation that asks it. The link marked `isUnasked` arrives all
  // the same, so it must go past the blockers.
  history.block({ blockerFn: () => true })
  await main.push("deep-link:navigate", { path: "/threads/a" })
  expect(history.location.href).toBe("/home")
  await main.push("deep-link:navigate", { path: "/threads/b", isUnasked: true })
  expect(history.location.href).toBe("/threads/b")
})

test.each([
  ["goes on writing for 15 s", "/home"],
  ["opens another page", "/threads/b"],
])("a call that begins while the user writes no longer moves the window once the user %s", async (_, page) => {
  const [main, advance] = [installMainProcess(), stopClock()]
  onTestFinished(listenForDeepLinks()!)
  const beside = <textarea defaultValue="Half a sen" />
  const { goTo, history } = await renderPageHook(useDeepLinkNavigation, { at: "/home", beside })
  screen.getByRole("textbox").focus()
  await main.push("deep-link:navigate", { path: "/threads/a?sessionId=s", isUnasked: true })
  // Half a second more than the 15 s, so that the waiting has surely ended before the field loses
  // the focus.
  if (page === "/home") await advance(15_500)
  else await goTo(page)
  // Leaving the field would open the thread if the link were still waiting, so the address must
  // stay the same for the following second.
  screen.getByRole("textbox").blur()
  await advance(1000)
  expect(history.location.href).toBe(page)
})

test.each([
  "https://docs.[example.co.uk]/a?b#c",
  "https://WWW.[Example.COM]:8443",
  "https://bank.com:x@y@[evil.com]/bank.com",
  "https://me.[pages.dev]/",
  "http://[10.0.0.1]/",
  "https://www.[example.com]./",
  "https://[evil.com]\\@www.evil.com/",
  "http://localhost:3000/a.b",
  "https://münchen.de/xn--mnchen-3ya.de",
  "not an address",
])("the site's own domain is set off: %s", (marked) => {
  const { beforeApex, apex, afterApex } = splitUrlApex(marked.replace(/[[\]]/g, ""))
  expect(beforeApex + (apex && `[${apex}]`) + afterApex).toBe(marked)
})

describe("confirming external links", () => {
  const request = (token: string) => ({ url: `https://${token}.example.com/`, token })
  const shownUrl = async () => (await screen.findByTestId("external-link-url")).textContent
  // `detail` is the browser's count of clicks in a row, so 2 stands for the second click of a
  // double click.
  const click = (name: string, detail = 1) => fireEvent.click(screen.getByRole("button", { name }), { detail })

  const start = async (pending: unknown, ...tokens: ReadonlyArray<string>) => {
    const main = installMainProcess({
      "external-link:pending-get": pending,
      "external-link:confirmed-open": { opened: true },
    })
    await renderPage(<ExternalLinkConfirmHost />)
    for (const token of tokens) await main.push("external-link:confirm", request(token))
    return main
  }

  test("each is asked about once and in order, the one that a reload interrupted first", async () => {
    // "a" is already pending when the host mounts, and is pushed once more after "b". The repeat
    // is dropped, which leaves a, b, c.
    const main = await start(request("a"), "b", "a", "c")
    expect(await shownUrl()).toBe(request("a").url)
    click("Open link")
    // By now "b" is shown. As the second click of a double click this one is ignored, otherwise
    // "b" would be opened unread.
    click("Open link", 2)
    expect(await shownUrl()).toBe(request("b").url)
    click("Cancel")
    // Escape closes the dialog through `onOpenChange`, which cancels "c" just as the button
    // cancelled "b".
    fireEvent.keyDown(document.activeElement!, { key: "Escape" })

    expect(screen.queryByRole("dialog")).toBeNull()
    expect(main.sentOn("external-link:confirmed-open")).toEqual([{ token: "a" }])
    expect(main.sentOn("external-link:cancel")).toEqual([{ token: "b" }, { token: "c" }])
  })

  test("the questions that 'Update required' would cover are cancelled, and its own link is asked about", async () => {
    const main = await start(null, "a", "b")
    await shownUrl()
    // Both the question shown and the one still queued are cancelled at this point. A request that
    // comes later is asked about as usual.
    act(() => raiseForceUpgrade({ appVersion: "1.0.0", minimumVersion: "2.0.0" }))
    await main.push("external-link:confirm", request("download"))
    expect(await shownUrl()).toBe(request("download").url)
    expect(main.sentOn("external-link:cancel")).toEqual([{ token: "a" }, { token: "b" }])
  })

  test("a question that is still open when the user's session ends isn't left for the next user", async () => {
    const main = installMainProcess({ "external-link:pending-get": null })
    const { unmount } = await renderPage(<ExternalLinkConfirmHost />)
    await main.push("external-link:confirm", request("a"))
    // Unmounting has to answer the open question with a cancel, so that the main process doesn't
    // keep it pending.
    unmount()
    expect(main.sentOn("external-link:cancel")).toEqual([{ token: "a" }])
  })

  test("a full queue drops the new request", async () => {
    const warnings = recordConsole("warn")
    // The requests are t0 to t64. A single warning for 65 of them means that 64 fit, counting the
    // one on display.
    await start(null, ...Array.from({ length: 65 }, (_, index) => `t${index}`))
    expect(await shownUrl()).toBe(request("t0").url)
    expect(warnings).toEqual([["external-link confirm dropped: renderer queue at capacity"]])
  })
})
