import { onTestFinished, vi } from "vitest"
import { setOnWindow } from "#testing/page.ts"

/** Stands for the window that a connection opens, until the running test ends. */
export const installPopup = () => {
  const popup = { closed: false, location: { href: "" }, close: () => void (popup.closed = true) }
  setOnWindow("open", () => popup)
  onTestFinished(() => sessionStorage.clear())
  return popup
}

/** Presses a button of a consent page, and answers the URL that the browser is sent back to. */
export const decide = async (backendOrigin: string, link: string, decision = "approve"): Promise<URL> => {
  const { pathname, search } = new URL(link)
  const request = { method: "POST", body: new URLSearchParams({ decision }), redirect: "manual" } as const
  return new URL((await fetch(backendOrigin + pathname + search, request)).headers.get("location")!)
}

/** The URLs that the page sends itself to. */
export const recordNavigations = () => {
  const urls: Array<string> = []
  for (const method of ["assign", "replace"] as const) {
    const spy = vi.spyOn(window.location, method).mockImplementation((url) => void urls.push(String(url)))
    onTestFinished(() => spy.mockRestore())
  }
  return urls
}

export const installClipboard = (works = true) => {
  const texts: Array<string> = []
  const write = async (text: string) => void (works ? texts.push(text) : await Promise.reject(new Error("Denied")))
  const spy = vi.spyOn(navigator.clipboard, "writeText").mockImplementation(write)
  onTestFinished(() => spy.mockRestore())
  return texts
}
