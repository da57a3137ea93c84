import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { use, useCallback, useEffect } from "react"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import {
  type Draft,
  draftAtom,
  draftToStore,
  joinTexts,
  keepUnsent,
  registerOpenComposer,
  useDraftPlace,
} from "./kept-draft.ts"

/** The text and the skill of a composer, stored with each change. */
export const useDraft = () => {
  const registry = use(RegistryContext)
  const place = useDraftPlace()
  const { skill, text, unsent } = useAtomValue(draftAtom(place))

  useEffect(() => registerOpenComposer(place, (draft) => keepUnsent(registry, place, draft)), [registry, place])

  const change = useCallback(
    (fields: Partial<Draft>) => registry.update(draftAtom(place), (held) => draftToStore({ ...held, ...fields })),
    [registry, place],
  )
  return {
    text,
    setText: useCallback((text: string) => change({ text }), [change]),
    skill,
    setSkill: useCallback((skill: InvocableSkill | null) => change({ skill }), [change]),
    /** Empties the draft, unless it has changed since it was sent. */
    clearSent: (sent: Draft): void =>
      registry.update(draftAtom(place), (held) =>
        draftToStore(
          held.text === sent.text && held.skill?.id === sent.skill?.id ? { ...held, text: "", skill: null } : held,
        ),
      ),
    /** Puts messages that weren't sent before the text. Call it when the text may be changed. */
    restoreUnsent: (): void => {
      if (!unsent) return
      registry.update(draftAtom(place), ({ skill, text, unsent }) =>
        draftToStore({ text: joinTexts(unsent, text), skill }),
      )
    },
  }
}
