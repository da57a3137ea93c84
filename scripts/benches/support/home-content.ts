/**
 * Runs in a page, and resolves with the page's `performance.now()` once Home's heading and the thread list are drawn.
 * It is sent there as text, so it can use nothing else of this file.
 */
export const whenHomeIsDrawn = (): Promise<number> =>
  new Promise((resolve) => {
    const look = () => {
      if (!document.querySelector("main h1") || !document.querySelector("[data-thread-row-id]")) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now())))
    }
    const observer = new MutationObserver(look)
    observer.observe(document, { childList: true, subtree: true })
    look()
  })
