import { RegistryContext } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { Option, Schema } from "effect"
import { Atom, type AtomRegistry } from "effect/reactivity"
import { use, useCallback, useEffect } from "react"
import { NEW_THREAD_PATH } from "#web/base/app-paths.ts"
import { logRejection } from "#web/base/log-rejection.ts"

export const CARRIED_SKILL_ORIGIN_TRY = "try"
export const CARRIED_SKILL_ORIGIN_DEEP_LINK = "deep_link"

/** A skill on its way to the next composer, so that a new thread starts with it chosen. */
const CarriedSkill = Schema.Struct({
  skillId: Schema.String,
  origin: Schema.Literals([CARRIED_SKILL_ORIGIN_TRY, CARRIED_SKILL_ORIGIN_DEEP_LINK]),
})
export type CarriedSkill = typeof CarriedSkill.Type

export const carriedSkillAtom = Atom.keepAlive(Atom.make<CarriedSkill | null>(null))
const receiversAtom = Atom.keepAlive(Atom.make(() => ({ count: 0 })))

export const carriedSkillNavState = (carriedSkill: CarriedSkill): Record<string, unknown> => ({ carriedSkill })

const decodeNavState = Schema.decodeUnknownOption(Schema.Struct({ carriedSkill: CarriedSkill }))

export const readCarriedSkillNavState = (state: unknown): CarriedSkill | undefined =>
  Option.getOrUndefined(decodeNavState(state))?.carriedSkill

export const setCarriedSkill = (
  registry: AtomRegistry.AtomRegistry,
  skillId: string,
  origin: CarriedSkill["origin"],
): void => registry.set(carriedSkillAtom, { skillId, origin })

export const takeCarriedSkill = (registry: AtomRegistry.AtomRegistry): CarriedSkill | null => {
  const carried = registry.get(carriedSkillAtom)
  registry.set(carriedSkillAtom, null)
  return carried
}

/** After a sign-out the registry is disposed and throws. The skill is gone with it. */
const dropCarriedSkill = Option.liftThrowable(takeCarriedSkill)

/** Registers a screen whose composer takes carried skills. When the last one unmounts, an untaken skill is dropped. */
export const useCarriedSkillReceiver = (): void => {
  const registry = use(RegistryContext)
  useEffect(() => {
    const receivers = registry.get(receiversAtom)
    receivers.count++
    return () => {
      receivers.count--
      // The receiver that replaces this one mounts in the same commit.
      queueMicrotask(() => receivers.count === 0 && dropCarriedSkill(registry))
    }
  }, [registry])
}

export const trySkillNavState = (skillId: string) => carriedSkillNavState({ skillId, origin: CARRIED_SKILL_ORIGIN_TRY })

/** Opens a new thread that carries the skill. */
export const useTrySkill = () => {
  const navigate = useNavigate()
  return useCallback(
    (skillId: string): void => logRejection(navigate({ to: NEW_THREAD_PATH, state: trySkillNavState(skillId) })),
    [navigate],
  )
}
