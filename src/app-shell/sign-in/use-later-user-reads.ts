import { useAtomValue } from "@effect/atom-react"
import { currentUserAtom, isOutOfReach } from "#web/account/current-user.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"

const NEXT_READ_MS = 10_000

/** An app that started without a network has a session all the same, and must get in once the network is there. */
export const useLaterUserReads = (): void => {
  const isDue = isOutOfReach(useAtomValue(currentUserAtom))
  useQuery(isDue ? currentUserAtom : null, { pollMs: NEXT_READ_MS })
}
