// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installDesktop } from "#testing/page.ts"
import { renderApp } from "#testing/render-app.tsx"
import { useThreadReadMarking } from "./use-thread-read-marking.ts"

const ThreadPage = ({ threadId }: { readonly threadId: string }) => {
  useThreadReadMarking(threadId)
  return null
}

test("in the desktop app a thread is marked read only once its window has the focus", async () => {
  const backend = await connectToLocalBackend()
  const [passed, seen] = backend.world.threads.all.map(({ id }) => id)
  const marksOf = (id: string | undefined) => backend.controls.requestsTo(`/api/v1/threads/${id}/read`).length
  installDesktop()
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(false)
  onTestFinished(() => hasFocus.mockRestore())

  const { rerender, unmount } = await renderApp(<ThreadPage threadId={passed!} />, { backend })
  rerender(<ThreadPage threadId={seen!} />)
  hasFocus.mockReturnValue(true)
  act(() => void window.dispatchEvent(new Event("focus")))

  await expect.poll(() => marksOf(seen)).toBe(1)
  expect(marksOf(passed)).toBe(0)
  // The hook cleans up in a microtask, which must run before the registry is disposed.
  await act(async () => unmount())
})
