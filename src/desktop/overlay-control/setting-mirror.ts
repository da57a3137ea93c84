import { Effect, Equal, Semaphore } from "effect"

type Change<T> = (value: T) => T

interface Save<T> {
  readonly change: Change<T>
  readonly request: Effect.Effect<unknown, unknown>
  readonly onSaved: () => void
  readonly failureText: string
}

export interface SettingMirror<T> {
  readonly current: () => T
  /** Never fails: a failed read is logged and keeps the value. */
  readonly refresh: Effect.Effect<void>
  /** Shows the change at once, sends the saves in their order, and reads after each, whether it succeeded or not. */
  readonly save: (save: Save<T>) => Effect.Effect<void>
  /** Forgets the user's settings. What is still being read or saved for them has no effect on the next user. */
  readonly reset: () => void
}

/** What is known of one user's settings. */
const makeMemory = <T>(initial: T) => ({
  stored: initial,
  /** The changes that the backend hasn't confirmed yet. */
  unsaved: [] as ReadonlyArray<Change<T>>,
  readsBegun: 0,
  /** Reads up to this one are outdated: a later read has been applied, or a save has ended since they began. */
  outdatedReads: 0,
  oneSaveAtATime: Semaphore.makeUnsafe(1),
})

/** Caches settings that the backend stores for the signed-in user. */
export const makeSettingMirror = <T>(options: {
  readonly initial: T
  readonly readSetting: Effect.Effect<T, unknown>
  readonly failureText: string
  readonly onChange?: ((value: T) => void) | undefined
}): SettingMirror<T> => {
  let memory = makeMemory(options.initial)
  let shown = options.initial

  const show = (): void => {
    const value = memory.unsaved.reduce((before, change) => change(before), memory.stored)
    if (Equal.equals(value, shown)) return
    shown = value
    options.onChange?.(value)
  }

  const logFailure = (text: string) => (error: unknown) => Effect.logWarning(text).pipe(Effect.annotateLogs({ error }))

  const refresh = Effect.suspend(() => {
    const user = memory
    const read = ++user.readsBegun
    return options.readSetting.pipe(
      Effect.map((value) => {
        if (user !== memory || read <= user.outdatedReads) return
        user.outdatedReads = read
        user.stored = value
        show()
      }),
      Effect.catch(logFailure(options.failureText)),
    )
  })

  const save = Effect.fnUntraced(function* ({ change, failureText, onSaved, request }: Save<T>) {
    const user = memory
    user.unsaved = [...user.unsaved, change]
    show()
    const sendIfSignedIn = Effect.suspend(() => (user === memory ? request : Effect.interrupt))
    const isSaved = yield* user.oneSaveAtATime.withPermit(sendIfSignedIn).pipe(
      Effect.as(true),
      Effect.catch((error) => Effect.as(logFailure(failureText)(error), false)),
    )
    user.unsaved = user.unsaved.filter((other) => other !== change)
    if (isSaved) user.stored = change(user.stored)
    user.outdatedReads = user.readsBegun
    if (user !== memory) return
    show()
    if (isSaved) onSaved()
    yield* refresh
  })

  return {
    current: () => shown,
    refresh,
    save,
    reset: () => {
      memory = makeMemory(options.initial)
      show()
    },
  }
}
