import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { repeatEvery } from "#web/api/hooks/polling.ts"

const TICK_MS = 30_000

const ago = (count: number, unit: string) => `${count} ${unit}${count === 1 ? "" : "s"} ago`

export const relativeTimeText = (timestamp: Date | string, now: number): string => {
  const seconds = Math.round((now - new Date(timestamp).getTime()) / 1000)
  if (Number.isNaN(seconds)) return ""
  if (seconds < 45) return "Just now"
  const minutes = Math.round(seconds / 60)
  return minutes < 60 ? ago(minutes, "minute") : ago(Math.round(minutes / 60), "hour")
}

/** One timer for all cards. */
const nowAtom = Atom.make((get) => {
  repeatEvery(get, TICK_MS, () => get.setSelf(Date.now()))
  return Date.now()
})

export const useRelativeTime = (timestamp: Date | string): string => relativeTimeText(timestamp, useAtomValue(nowAtom))
