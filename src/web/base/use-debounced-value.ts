import { useEffect, useState } from "react"

/** The value, once it has stood still for the delay. */
export const useDebouncedValue = <A>(value: A, delayMs: number): A => {
  const [settled, setSettled] = useState(() => value)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(() => value), delayMs)
    return () => clearTimeout(timer)
  }, [value, delayMs])
  return settled
}
