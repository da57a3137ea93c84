import { useEffect, useState } from "react"

/** True once the flag has stayed true for the delay, and false again as soon as the flag is. */
export const useDelayedFlag = (flag: boolean, delayMs: number): boolean => {
  const [isDue, setDue] = useState(false)
  if (isDue && !flag) setDue(false)
  useEffect(() => {
    if (!flag) return
    const timer = setTimeout(() => setDue(true), delayMs)
    return () => clearTimeout(timer)
  }, [flag, delayMs])
  return flag && isDue
}
