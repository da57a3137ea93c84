import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useCallback, useLayoutEffect, useRef } from "react"
import { refreshInvocableSkills } from "#web/skills/data/skill-queries.ts"
import { NO_SKILL_WRITES, nextSkillWrites, type SkillWriteClick, type SkillWriteEvent } from "./skill-write-tracking.ts"

/** Outlives the screen, whose last write may still run, and ends with the user's session. */
const trackingAtom = Atom.keepAlive(
  Atom.make((get) => {
    let tracking = NO_SKILL_WRITES
    let timer: ReturnType<typeof setTimeout> | undefined
    get.addFinalizer(() => clearTimeout(timer))

    const dispatch = (event: SkillWriteEvent): void => {
      const before = tracking
      tracking = nextSkillWrites(before, event, Date.now())
      const { dueAt, refreshes } = tracking
      if (refreshes !== before.refreshes) refreshInvocableSkills(get.registry)
      if (dueAt === before.dueAt) return
      clearTimeout(timer)
      if (dueAt !== null) timer = setTimeout(() => dispatch({ type: "due" }), dueAt - Date.now())
    }
    return { dispatch, current: () => tracking }
  }),
)

interface SkillWriteRefreshOptions {
  readonly threadId: string
  readonly isGenerating: boolean
  readonly pendingUserMessageId: string | null
}

/** Reads the composer's skills again once an approved change of a skill has run. */
export const useSkillWriteRefresh = ({ isGenerating, pendingUserMessageId, threadId }: SkillWriteRefreshOptions) => {
  const { current, dispatch } = useAtomValue(trackingAtom)
  /** Null once the screen has gone. */
  const shownThreadId = useRef<string>(null)

  // In this order: a turn that ends because its thread is left says nothing about a write, and a send precedes its turn.
  useLayoutEffect(() => {
    shownThreadId.current = threadId
    return () => {
      shownThreadId.current = null
      dispatch({ type: "left" })
    }
  }, [threadId, dispatch])
  useLayoutEffect(() => {
    if (pendingUserMessageId !== null) dispatch({ type: "sent" })
  }, [pendingUserMessageId, dispatch])
  useLayoutEffect(() => dispatch({ type: "generating", isGenerating }), [isGenerating, dispatch])

  const noteSkillWriteClick = useCallback((): SkillWriteClick => {
    const { isGenerating, sends, turns } = current()
    return { threadId, sends, turns, isGenerating }
  }, [threadId, current])

  const noteSkillWriteDecision = useCallback(
    (click: SkillWriteClick, isSkillWrite: boolean): void =>
      dispatch({
        type: "decided",
        click,
        isSkillWrite,
        isThisThread: click.threadId === shownThreadId.current,
      }),
    [dispatch],
  )
  return { noteSkillWriteClick, noteSkillWriteDecision }
}
