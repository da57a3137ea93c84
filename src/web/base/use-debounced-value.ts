import { useEffect, useState } from "react"

/** The value, once it hasn't changed for the delay. */
export const useDebouncedValue = <A>(value: A, delayMs: number): A => {
  const [settled, setSettled] = useState(() => value)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(() => value), delayMs)
    return () => clearTimeout(timer)
  }, [value, delayMs])
  return settled
}
