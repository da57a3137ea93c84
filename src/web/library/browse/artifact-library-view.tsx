import { useCallback, useEffect, useLayoutEffect, useRef } from "react"
import { type TeamPersonaState, useTeamPersona } from "#web/account/team-persona.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { LibraryTab } from "#web/api/library/library-pages.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { ArtifactLibraryLayout, ArtifactLibraryPending } from "./artifact-library-layout.tsx"
import type { LibraryAddress } from "./library-address.ts"
import { type LibraryBrowse, useLibraryBrowse } from "./use-library-browse.ts"

export interface ArtifactLibraryViewProps {
  readonly address: LibraryAddress
  readonly onAddressChange: (address: LibraryAddress) => void
  readonly onOpenEntry: (ref: EntryRef) => void
}

/** Without knowing whether there is a team, the page keeps to the user's own entries. */
const tabToRead = ({ persona, status }: TeamPersonaState, address: LibraryAddress): LibraryTab => {
  if (status === "failed") return "yours"
  return persona.kind === "team" ? (address.tab ?? "all") : "all"
}

const useViewedEvent = ({ entries, error, loading }: LibraryBrowse, tab: LibraryTab): void => {
  const isTracked = useRef(false)
  useEffect(() => {
    if (loading || error || isTracked.current) return
    isTracked.current = true
    getAnalytics().trackEvent("artifact_library.viewed", { tab, entryCount: entries.length })
  }, [entries, error, loading, tab])
}

export const ArtifactLibraryBody = (props: ArtifactLibraryViewProps & { readonly team: TeamPersonaState }) => {
  const { address, onAddressChange, onOpenEntry, team } = props
  const isKnown = team.status === "answered"
  const tab = tabToRead(team, address)
  const browse = useLibraryBrowse(tab, address, onAddressChange, isKnown)
  useViewedEvent(browse, isKnown ? tab : "all")

  const latest = useRef({ browse, onOpenEntry })
  useLayoutEffect(() => {
    latest.current = { browse, onOpenEntry }
  })
  const open = useCallback((ref: EntryRef) => {
    latest.current.browse.flushSearch() // Going back then finds what was typed.
    latest.current.onOpenEntry(ref)
  }, [])

  return <ArtifactLibraryLayout browse={browse} tab={tab} hasTabs={team.persona.kind === "team"} onOpen={open} />
}

export const ArtifactLibraryView = (props: ArtifactLibraryViewProps) => {
  const team = useTeamPersona()
  return team.status === "pending" ? <ArtifactLibraryPending /> : <ArtifactLibraryBody {...props} team={team} />
}
