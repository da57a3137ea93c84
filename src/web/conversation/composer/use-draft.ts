import { useAtomValue } from "@effect/atom-react"
import { useLocation } from "@tanstack/react-router"
import { Schema } from "effect"
import { useEffect, useEffectEvent, useState } from "react"
import { isSigningOutAtom } from "#web/account/auth-actions.ts"
import { InvocableSkill } from "#web/api/skills/skill.ts"
import { currentUserSession } from "#web/base/auth/user-session.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"

const KEPT_DRAFT_TTL_MS = 900_000

interface Draft {
  readonly text: string
  readonly skill: InvocableSkill | null
}

const KeptDraft = Schema.fromJsonString(
  Schema.Struct({ text: Schema.String, skill: Schema.NullOr(InvocableSkill), savedAt: Schema.Finite }),
)

const keptDraft = (path: string) =>
  storedValue({ key: `composer:draft:${path}`, schema: KeptDraft, area: "session", perUser: true })

const joinTexts = (...texts: ReadonlyArray<string>): string => texts.filter(Boolean).join("\n")

const draftKeptFor = (path: string): Draft => {
  const kept = keptDraft(path).read()
  return kept && Date.now() - kept.savedAt <= KEPT_DRAFT_TTL_MS ? kept : { text: "", skill: null }
}

/**
 * The text and the skill of a composer. The tab keeps them for the next composer at the same path: the user may look
 * something up in another thread, a connector's sign-in can take the tab away, and the app reloads itself when its code
 * is out of date. `unsentText` is kept before it.
 */
export const useDraft = (unsentText = "") => {
  const path = useLocation({ select: ({ pathname }) => pathname })
  const isMounted = useIsMounted()
  const [initial] = useState(() => ({ path, ...draftKeptFor(path) }))
  const [text, setText] = useState(initial.text)
  const [skill, setSkill] = useState(initial.skill)

  const [session] = useState(currentUserSession)
  const isSigningOut = useAtomValue(isSigningOutAtom)
  const keep = (draft: Draft, at = path): void => {
    // A sign-out unloads the page too, after it has removed what the user had stored.
    if (isSigningOut || session.hasEnded()) return
    if (draft.text !== "" || draft.skill) keptDraft(at).write({ ...draft, savedAt: Date.now() })
  }

  const leftBehind = { text: joinTexts(unsentText, text), skill }
  const keepCurrent = useEffectEvent(() => keep(leftBehind))
  // By then the URL is that of the next page.
  const keepForReturn = useEffectEvent(() => keep(leftBehind, initial.path))
  const forgetCurrent = useEffectEvent(() => keptDraft(path).write(null))
  useEffect(() => {
    keptDraft(initial.path).write(null)
    const listening = new AbortController()
    window.addEventListener("pagehide", () => keepCurrent(), { signal: listening.signal })
    // A page that returns from the back-forward cache still has its draft.
    window.addEventListener("pageshow", () => forgetCurrent(), { signal: listening.signal })
    return () => {
      listening.abort()
      keepForReturn()
    }
  }, [initial])

  const [unsent, setUnsent] = useState<ReadonlyArray<Draft>>([])
  return {
    text,
    setText,
    skill,
    setSkill,
    /** For a message that wasn't sent. It waits for `restoreUnsent`, or in the tab when this composer is gone. */
    takeBack: (draft: Draft): void => {
      if (isMounted()) return setUnsent((others) => [...others, draft])
      const since = draftKeptFor(path)
      keep({ text: joinTexts(draft.text, since.text), skill: since.skill ?? draft.skill })
    },
    /** Call it during a render in which the text may be written. */
    restoreUnsent: (): void => {
      if (unsent.length === 0) return
      setUnsent([])
      setText(joinTexts(...unsent.map((draft) => draft.text), text))
      setSkill(skill ?? unsent[0]!.skill)
    },
  }
}
