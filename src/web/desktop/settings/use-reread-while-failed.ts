import { useEffect } from "react"

const FIRST_DELAY_MS = 1000
const LONGEST_DELAY_MS = 60_000

/**
 * For a read that no screen offers to try again, but without which nothing is recorded. The app often starts with the
 * computer, before the network is up.
 */
export const useRereadWhileFailed = (hasFailed: boolean, reread: () => void): void =>
  useEffect(() => {
    if (!hasFailed) return
    let timer: ReturnType<typeof setTimeout>
    const rereadAfter = (delay: number) => {
      timer = setTimeout(() => {
        rereadAfter(Math.min(delay * 2, LONGEST_DELAY_MS))
        reread()
      }, delay)
    }
    rereadAfter(FIRST_DELAY_MS)
    return () => clearTimeout(timer)
  }, [hasFailed, reread])
