import { useAutoJoinSync } from "../preferences/use-auto-join-sync.ts"

export const AutoJoinSyncHost = () => {
  useAutoJoinSync()
  return null
}
