import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"

type Kinds = ReadonlySet<"preparation">

const PREPARED: Kinds = new Set(["preparation"])
const NOTHING: Kinds = new Set()

/** What has been made for the meeting already, so that it isn't suggested again. Null while that is unknown. */
export const preparedWorkKinds = (state: Pick<AgendaState, "agenda" | "hasError" | "isLoading">): Kinds | null => {
  if (state.isLoading || state.hasError) return null
  return state.agenda ? PREPARED : NOTHING
}
