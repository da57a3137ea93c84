import { useCallback, useLayoutEffect, useMemo, useRef, useState } from "react"
import type { DisplayMessage } from "./display-message.ts"
import {
  countTurnsOfRole,
  countTurnsWithContent,
  hasMoreTurnsOfRole,
  hasMoreTurnsWithContent,
  hasUnseenTurnOfRole,
  type Turn,
  turnIdsOfRole,
} from "./turn-counts.ts"

type Turns = ReadonlyArray<Turn>

/** From a turn and the messages at the time it was set, makes the test of whether later messages hold it. */
type StoredTest = (turn: Turn, before: Turns) => (messages: Turns) => boolean

const userTurnStored: StoredTest = ({ content, role }, before) => {
  const baseline = countTurnsWithContent(before, role, content)
  const seenIds = turnIdsOfRole(before, role)
  // The count alone misses a second "yes" when the reload that brings it no longer holds the first.
  return (messages) => {
    const alike = messages.filter((message) => message.content === content)
    return hasMoreTurnsWithContent(messages, role, content, baseline) || hasUnseenTurnOfRole(alike, role, seenIds)
  }
}

/** The stored reply may differ from the streamed text, so any new one counts. */
const assistantTurnStored: StoredTest = ({ role }, before) => {
  const baseline = countTurnsOfRole(before, role)
  const seenIds = turnIdsOfRole(before, role)
  return (messages) => hasUnseenTurnOfRole(messages, role, seenIds) || hasMoreTurnsOfRole(messages, role, baseline)
}

/** An older page that is loaded meanwhile brings unseen turns too, but never the pending one. */
const ignoringOlder = (storedTest: StoredTest, turn: Turn, before: Turns, mayHold: (message: Turn) => boolean) => {
  const isStored = storedTest(turn, before)
  return (messages: Turns) => {
    const oldestKnown = messages.findIndex(({ id }) => id === before[0]?.id)
    return isStored(messages.slice(Math.max(oldestKnown, 0)).filter(mayHold))
  }
}

const usePendingTurn = <Pending extends DisplayMessage>(messages: Turns, storedTest: StoredTest) => {
  const [pending, setPending] = useState<{ turn: Pending; isStored: ReturnType<StoredTest> } | null>(null)
  // During the render, so that the turn and its stored message are never on screen together.
  if (pending?.isStored(messages)) setPending(null)

  const latestMessages = useRef(messages)
  useLayoutEffect(() => {
    latestMessages.current = messages
  })
  /** `mayHold` tells which messages can be the stored turn, where others may arrive before it. */
  const setTurn = useCallback(
    (turn: Pending | null, mayHold: (message: Turn) => boolean = () => true) =>
      setPending(turn && { turn, isStored: ignoringOlder(storedTest, turn, latestMessages.current, mayHold) }),
    [storedTest],
  )
  return [pending?.turn ?? null, setTurn] as const
}

/** A user turn and a reply that are shown at once, each until the stored `messages` hold it. The setters are stable. */
export const usePendingTurns = <Pending extends DisplayMessage = DisplayMessage>(messages: Turns) => {
  const [pendingUser, setPendingUser] = usePendingTurn<Pending>(messages, userTurnStored)
  const [pendingAssistant, setPendingAssistant] = usePendingTurn<Pending>(messages, assistantTurnStored)
  const clearPending = useCallback(() => {
    setPendingUser(null)
    setPendingAssistant(null)
  }, [setPendingUser, setPendingAssistant])
  const pendingTurns = useMemo(
    () => [pendingUser, pendingAssistant].filter((turn) => turn !== null),
    [pendingUser, pendingAssistant],
  )
  return { pendingUser, pendingAssistant, setPendingUser, setPendingAssistant, clearPending, pendingTurns }
}
