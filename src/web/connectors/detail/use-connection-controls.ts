/*
 * Runs connect and disconnect for one provider and turns changes of its status into announcements.
 * Both actions go through attempt, which keeps the single error. A started connection stays busy
 * until the status shows the result or the round-trip hook ends it.
 */
import { useState } from "react"
import type { ActionOutcome } from "#web/account/action-outcome.ts"
import type { DataSourceStatus } from "../data-sources/data-source-status.ts"
import { useDataSourceConnections } from "../data-sources/use-data-source-connections.ts"
import { useRoundTripBusy } from "../oauth/use-round-trip-busy.ts"

/** The actions of a connector's pane, with its one error and what it announces. The status comes from the backend alone. */
export const useConnectionControls = (provider: string, label: string, status: DataSourceStatus) => {
  const connections = useDataSourceConnections()
  const [actionError, setActionError] = useState<string | null>(null)
  const [liveMessage, setLiveMessage] = useState("")
  const [isConnecting, setConnecting] = useRoundTripBusy()
  const [isDisconnecting, setDisconnecting] = useState(false)

  const { connected } = status
  const lacksEditing = connected && status.missingCapabilities.includes("editing")
  const [seen, setSeen] = useState({ connected, lacksEditing })
  // Compares with the last status during render. Storing the new one first makes the next pass
  // find them equal, which ends the loop.
  if (seen.connected !== connected || seen.lacksEditing !== lacksEditing) {
    setSeen({ connected, lacksEditing })
    // A first connection is announced, and so is editing gained on an existing one. Losing editing
    // while connected passes silently, as does a connection that needs a new sign-in.
    if (connected && !(seen.connected && lacksEditing)) {
      setConnecting(false)
      setLiveMessage(seen.connected ? `Editing enabled for ${label}.` : `Connected to ${label}.`)
    } else if (!connected && !status.needsReauth) {
      setLiveMessage(`Disconnected from ${label}.`) // Perhaps in another window.
    }
  }

  /** Resolves with whether the action succeeded. It starts at once: a popup opens only within the click. */
  const attempt = async (action: () => Promise<ActionOutcome>): Promise<boolean> => {
    setActionError(null)
    const outcome = await action()
    if (outcome._tag === "failure") setActionError(outcome.error)
    return outcome._tag === "success"
  }

  return {
    actionError,
    setActionError,
    liveMessage,
    setLiveMessage,
    isConnecting,
    isDisconnecting,
    lacksEditing,
    attempt,
    connect: async (instance: string | null) => {
      setConnecting(true)
      // Success here only means that the start worked, so the busy state is cleared on failure
      // alone.
      if (!(await attempt(() => connections.connect(provider, instance)))) setConnecting(false)
    },
    disconnect: async () => {
      setDisconnecting(true)
      if (await attempt(() => connections.disconnect(provider))) setLiveMessage(`Disconnected from ${label}.`)
      setDisconnecting(false)
    },
  }
}
