// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { installDesktop, setOnWindow } from "#testing/page.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { useLinkActions } from "./use-link-actions.ts"

test.each([
  ["modal", "add_orvo_to_call", { isDialogOpen: true }],
  ["modal", "other", {}],
  ["url", "https://example.com/a", { opened: [["https://example.com/a", "_blank", "noopener,noreferrer"]] }],
  ["url", "ftp://example.com", {}],
  ["url", "javascript:alert(1)", {}],
  ["route", "/threads?page=2", { address: "/threads?page=2" }],
  ["route", "threads", {}],
  ["route", "//example.com", {}],
] as const)("a link to the %s %j", async (targetKind, targetValue, change) => {
  const opened: Array<unknown> = []
  setOnWindow("open", (...args: Array<unknown>) => opened.push(args))
  const { address, result } = await renderPageHook(useLinkActions)
  await act(async () => result.current.handleLink({ targetKind, targetValue }))
  expect({ opened, address: address(), isDialogOpen: result.current.showAddOrvoModal }).toEqual({
    opened: [],
    address: "/",
    isDialogOpen: false,
    ...change,
  })
})

test("the desktop app hands a URL to its main process", async () => {
  const { sent } = installDesktop()
  const { result } = await renderPageHook(useLinkActions)
  await act(async () => result.current.handleLink({ targetKind: "url", targetValue: "https://example.com" }))
  expect(sent).toEqual([[IpcChannel.ExternalLinkOpen, { url: "https://example.com" }]])
})
