import { useAtomValue } from "@effect/atom-react"
import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import { useEffect } from "react"

const BEFORE_SIGN_OUT_WAIT_MS = 3000

type Task = () => Promise<unknown>

const tasksAtom = Atom.keepAlive(Atom.make(() => new Set<Task>()))

/** Registers work that needs the session, such as a deletion with a pending undo. It runs before a sign-out. */
export const useBeforeSignOut = (task: Task): void => {
  const tasks = useAtomValue(tasksAtom)
  useEffect(() => {
    tasks.add(task)
    return () => void tasks.delete(task)
  }, [tasks, task])
}

/** A failed task counts as finished, and the wait is limited in case the backend doesn't answer. */
export const runBeforeSignOut = (get: <A>(atom: Atom.Atom<A>) => A): Effect.Effect<void> =>
  Effect.promise(() => Promise.allSettled([...get(tasksAtom)].map(async (task) => task()))).pipe(
    Effect.timeoutOption(BEFORE_SIGN_OUT_WAIT_MS),
    Effect.asVoid,
  )
