// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { installDesktop } from "#testing/page.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { forgetUserStorage } from "#web/base/storage/persisted-atom.ts"
import type { ComposerAttachment } from "./attachments/composer-attachment.ts"
import { focusActiveComposer } from "./composer-focus.ts"
import { button, click, findAll, input, press, renderComposer, write } from "./composer.fixture.tsx"
import "./controls/plus-menu-content.tsx"
import { readKeptDraft, returnToComposer } from "./kept-draft.ts"
import { MessageComposer } from "./message-composer.tsx"
import "./skills/composer-skills.tsx"
import { useVoiceModality } from "./use-voice-modality.ts"

const attachment = (status: ComposerAttachment["status"]): ComposerAttachment => ({
  id: status,
  filename: "a.txt",
  status,
  error: null,
  contentRecordId: status === "ready" ? "record" : null,
  extractedText: status === "ready" ? "Terms" : null,
})

const promptOf = (key: string, label: string, disabled = false) => ({
  key,
  label,
  disabled,
  onSelect: vi.fn<() => boolean>(() => true),
})

test("Enter sends the trimmed text with the ready files; Shift+Enter and the end of a composition don't", async () => {
  const { onSend } = await renderComposer({ attachments: [attachment("ready")] })
  write("  Hello ")
  expect([press("Enter", { shiftKey: true }), press("Enter", { isComposing: true })]).toEqual([false, false])
  expect(onSend).not.toHaveBeenCalled()
  press("Enter")
  expect(onSend.mock.calls).toEqual([
    ["Hello", [{ contentRecordId: "record", filename: "a.txt", extractedText: "Terms" }]],
  ])
  expect(input().value).toBe("")
})

test.each([
  ["the text is blank", " \n", {}],
  ["a reply is generating", "Hello", { isGenerating: true }],
  ["a file is uploading", "Hello", { attachments: [attachment("uploading")] }],
  ["a file has failed", "Hello", { attachments: [attachment("ready"), attachment("error")] }],
])("nothing is sent, and the text stays, while %s", async (_, text, props) => {
  const { onSend } = await renderComposer(props)
  write(text)
  press("Enter")
  expect(onSend).not.toHaveBeenCalled()
  expect(input().value).toBe(text)
})

test("a composer that arrives late doesn't take the focus from a menu that is opening", async () => {
  const trigger = document.body.appendChild(document.createElement("button"))
  trigger.setAttribute("aria-haspopup", "menu")
  for (const isOpen of [true, false]) {
    trigger.setAttribute("aria-expanded", String(isOpen))
    const { unmount } = await renderComposer({})
    expect(document.activeElement === input()).toBe(!isOpen)
    unmount()
  }
  trigger.remove()
})

test("when the reply ends, the focus goes from the button that stops it to the text field", async () => {
  const { change } = await renderComposer({ disabled: true, isGenerating: true })
  act(() => button("Stop generating").focus())
  change({ disabled: false, isGenerating: false })
  expect(document.activeElement).toBe(input())

  // A button elsewhere that is busy keeps the focus.
  change({ disabled: true })
  const saving = document.body.appendChild(document.createElement("button"))
  onTestFinished(() => saving.remove())
  saving.focus()
  saving.disabled = true
  change({ disabled: false })
  expect(document.activeElement).toBe(saving)
})

test("a press between the composer's controls focuses the text field, and one in its menus doesn't", async () => {
  await renderComposer()
  act(() => input().blur())
  expect(fireEvent.mouseDown(input().closest("[data-layout]")!)).toBe(false)
  expect(document.activeElement).toBe(input())
  fireEvent.keyDown(button("Add files, skills, and connectors"), { key: "Enter" })
  expect(fireEvent.mouseDown((await findAll("menuitem", "Skills"))[0]!)).toBe(true)
})

test.each([false, true])("a message stays in the composer until it is sent (%s)", async (wasSent) => {
  const outcome = Promise.withResolvers<boolean>()
  const { change, rerender } = await renderComposer({ onSend: () => outcome.promise })
  write("First")
  press("Enter")
  expect(input().value).toBe("First")
  rerender(null)
  change({})
  expect(input().value).toBe("First")
  await act(async () => outcome.resolve(wasSent))
  expect(input().value).toBe(wasSent ? "" : "First")
})

test("when the call's controls leave the composer, the one that had the focus hands it to those that stay", async () => {
  const { change } = await renderComposer({ leadingSlot: <button>Pause</button> })
  act(() => button("Pause").focus())
  change({ leadingSlot: null })
  await until(() => document.activeElement !== document.body)
  expect(document.activeElement).toBe(button("Add files, skills, and connectors"))
})

test("a message that wasn't sent after all comes back before what was typed since, with its file", async () => {
  const { registry } = await renderComposer({}, { at: "/threads/a" })
  write("Second")
  const file = { contentRecordId: "terms", filename: "terms.pdf", extractedText: "Terms" }
  act(() => void returnToComposer(registry, "/threads/a", { content: "First", attachments: [file] }))
  expect(input().value).toBe("First\nSecond")
  expect(readKeptDraft(registry, "/workspaces/b/threads/a").files).toMatchObject([{ ...file, status: "ready" }])
})

test.each([
  ["is there when the user returns to its page", () => {}, "Draft"],
  ["isn't kept over a sign-out", forgetUserStorage, ""],
])("the draft %s", async (_, leave, text) => {
  const { change, rerender } = await renderComposer()
  write("Draft")
  leave()
  fireEvent(window, new Event("pagehide"))
  rerender(null)
  await act(async () => {})
  change({})
  expect(input().value).toBe(text)
})

test.each([false, true])("the draft follows its thread to a workspace (loading in between: %s)", async (isLoading) => {
  const { goTo, onCancel, onSend, rerender } = await renderComposer({}, { at: "/threads/a" })
  write("Draft")
  if (isLoading) rerender(null)
  await goTo("/workspaces/b/threads/a")
  rerender(<MessageComposer key="moved" onSend={onSend} onCancel={onCancel} isGenerating={false} />)
  expect(input().value).toBe("Draft")
})

test("what is typed in the desktop app's call panel is in its thread when the panel's tab is gone, or open there", async () => {
  installDesktop()
  const panel = await renderComposer({}, { at: "/panel/called" })
  write("Draft")
  panel.unmount()
  sessionStorage.clear()
  await renderComposer({}, { at: "/threads/called" })
  expect(input().value).toBe("Draft")

  const key = Object.keys(localStorage).find((name) => name.includes("called"))!
  localStorage.setItem(key, localStorage.getItem(key)!.replace("Draft", "Changed in the panel"))
  act(() => void window.dispatchEvent(new StorageEvent("storage", { key })))
  expect(input().value).toBe("Changed in the panel")
})

test("a press stops the reply, and its release doesn't send the draft; the keyboard stops it too", async () => {
  const { change, onCancel, onSend } = await renderComposer({ isGenerating: true })
  write("Draft")
  await click("Stop generating")
  fireEvent.pointerDown(button("Stop generating"))
  expect(onCancel).toHaveBeenCalledTimes(2)
  change({ isGenerating: false })
  fireEvent.click(button("Send message"), { detail: 1 })
  expect(onSend).not.toHaveBeenCalled()

  fireEvent.pointerDown(button("Send message"))
  fireEvent.click(button("Send message"), { detail: 1 })
  expect(onSend.mock.calls).toEqual([["Draft"]])
})

test("the slash picker is moved through, dismissed and reopened by keys, and its skill begins the message", async () => {
  const events = recordAnalytics()
  const { onSend } = await renderComposer()
  write("/")
  const options = await findAll("option")
  screen.getByText(`${options.length} skills. Use the arrow keys.`)
  press("ArrowUp")
  expect(input().getAttribute("aria-activedescendant")).toBe(options.at(-1)!.id)
  press("ArrowDown")
  expect(input().getAttribute("aria-activedescendant")).toBe(options[0]!.id)

  press("Escape")
  expect(screen.queryByRole("listbox")).toBeNull()
  write("/prospect-r")
  expect(press("Enter", { isComposing: true })).toBe(false)
  press("Tab", { shiftKey: true })
  expect(input().value).toBe("")
  expect(events).toEqual([["skill.chosen", { kind: "system", slug: "prospect-research", source: "slash" }]])

  write("Ostrel")
  press("Backspace")
  press("Enter")
  expect(onSend.mock.calls).toEqual([["Prospect research Ostrel"]])
  expect(screen.queryByText("/prospect-research")).toBeNull()
})

test.each([
  ["mouse", ""],
  ["touch", "/prospect-r"],
])(
  "with a %s the picker leaves the text %j on the press, and has chosen after the click",
  async (pointerType, text) => {
    await renderComposer()
    write("/prospect-r")
    const option = (await findAll("option"))[0]!
    fireEvent.pointerDown(option, { pointerType })
    expect(input().value).toBe(text)
    fireEvent.click(option)
    button("Remove /prospect-research")
  },
)

test("a skill from the add menu keeps the text, and Backspace removes it once the text is empty", async () => {
  const events = recordAnalytics()
  await renderComposer()
  write("Notes")
  fireEvent.keyDown(button("Add files, skills, and connectors"), { key: "Enter" })
  fireEvent.click((await findAll("menuitem", "Skills"))[0]!)
  fireEvent.click((await findAll("menuitem", "/follow-up-email"))[0]!)
  button("Remove /follow-up-email")
  expect(input().value).toBe("Notes")
  expect(events).toEqual([["skill.chosen", { kind: "org", source: "plus_menu" }]])

  write("")
  press("Backspace")
  expect(screen.queryByRole("button", { name: "Remove /follow-up-email" })).toBeNull()
})

test("in a live call Tab completes a prompt and Enter runs it, while a label typed out is a message", async () => {
  const prompts = [promptOf("catch-up", "Catch up"), promptOf("notes", "Call notes")]
  const { onSend } = await renderComposer({ stage: "live", stackedLayout: true, prompts })
  button("1 more prompt")
  write("cat")
  screen.getByText("Press Tab to complete Catch up.")
  expect([press("Tab"), press("Tab", { repeat: true }), press("Tab")]).toEqual([true, true, false])
  expect(input().value).toBe("Catch up")
  press("Enter", { repeat: true })
  expect(prompts[0]!.onSelect).not.toHaveBeenCalled()
  press("Enter")
  expect(prompts[0]!.onSelect).toHaveBeenCalledOnce()
  expect(input().value).toBe("")

  write("Catch up")
  press("Enter")
  expect(onSend.mock.calls).toEqual([["Catch up"]])
})

test("the live-call shortcuts run their prompts, unless the focus is elsewhere or the desktop app has them", async () => {
  const desktop = installDesktop()
  const prompts = [promptOf("what-next", "Help me respond"), promptOf("tell-me-what-to-say", "Tell me", true)]
  await renderComposer({ stage: "live", prompts })
  const shortcut = (key: string) => !fireEvent.keyDown(document, { key, ctrlKey: true, shiftKey: true })
  expect([shortcut("R"), shortcut("S"), shortcut("T")]).toEqual([true, true, false])

  act(() => button("Add files, skills, and connectors").focus())
  expect(shortcut("R")).toBe(true)
  act(focusActiveComposer)
  expect(document.activeElement).toBe(input())
  act(() => desktop.push(IpcChannel.PromptHotkeysStateChanged, { registered: true }))
  expect(shortcut("R")).toBe(false)
  expect(prompts.map(({ onSelect }) => onSelect.mock.calls.length)).toEqual([1, 0])
})

test.each([
  ["", 1],
  ["A1\tB1", 0],
])("a pasted image with the text %j adds %i files", async (text, count) => {
  const onFileSelect = vi.fn<(file: File) => void>()
  await renderComposer({ onFileSelect })
  const clipboardData = { getData: () => text, files: [new File(["x"], "cells.png", { type: "image/png" })] }
  expect(fireEvent.paste(input(), { clipboardData })).toBe(count === 0)
  expect(onFileSelect).toHaveBeenCalledTimes(count)
})

test("a thread screen that goes away tells the desktop app that voice mode is off", async () => {
  const { sent } = installDesktop()
  const { unmount } = await renderPageHook(useVoiceModality)
  expect(sent).toEqual([])
  unmount()
  expect(sent).toEqual([["voice:state-changed", { active: false }]])
})
