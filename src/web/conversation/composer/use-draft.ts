import { useAtomValue } from "@effect/atom-react"
import { useRouter } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useState } from "react"
import { isSigningOutAtom } from "#web/account/auth-actions.ts"
import { currentUserSession } from "#web/base/auth/user-session.ts"
import type { MessageComposerProps } from "./composer-props.ts"
import {
  type Draft,
  forgetKeptDraft,
  joinTexts,
  keepDraft,
  readKeptDraft,
  registerOpenComposer,
  returnToComposer,
} from "./kept-draft.ts"

type DraftOptions = Pick<MessageComposerProps, "onTextReturned" | "unsentText">

/**
 * The text and the skill of a composer. The tab keeps them for the next composer at the same path: the user may look
 * something up in another thread, a connector's sign-in can take the tab away, and the app reloads itself when its code
 * is out of date. `unsentText` is kept before it.
 */
export const useDraft = ({ onTextReturned, unsentText = "" }: DraftOptions) => {
  const router = useRouter()
  const [initial] = useState(() => {
    // The URL changes before this composer is gone.
    const path = router.state.location.pathname
    return { path, ...readKeptDraft(path) }
  })
  const [text, setText] = useState(initial.text)
  const [skill, setSkill] = useState(initial.skill)

  const [session] = useState(currentUserSession)
  const isSigningOut = useAtomValue(isSigningOutAtom)

  const [unsent, setUnsent] = useState<ReadonlyArray<Draft>>([])
  const unsentTexts = unsent.map((draft) => draft.text)

  const keep = useEffectEvent(() => {
    // A sign-out unloads the page too, after it has removed what the user had stored. Whoever was only signed out by an
    // expired session finds the draft again.
    if (!isSigningOut) keepDraft(initial.path, { text: joinTexts(unsentText, ...unsentTexts, text), skill })
  })
  const tellReturned = useEffectEvent((returned: string) => onTextReturned?.(returned))
  useEffect(() => {
    const takeBack = (draft: Draft) => {
      setUnsent((others) => [...others, draft])
      tellReturned(draft.text)
    }
    // The composer that this one replaces keeps its draft only now.
    const kept = readKeptDraft(initial.path)
    if (kept.text !== initial.text) takeBack(kept)
    forgetKeptDraft(initial.path)
    const unregister = registerOpenComposer(initial.path, takeBack)
    const listening = new AbortController()
    window.addEventListener("pagehide", () => keep(), { signal: listening.signal })
    // A page that returns from the back-forward cache still has its draft.
    window.addEventListener("pageshow", () => forgetKeptDraft(initial.path), { signal: listening.signal })
    return () => {
      listening.abort()
      unregister()
      keep()
    }
  }, [initial])

  return {
    text,
    setText,
    skill,
    setSkill,
    /** For a message that wasn't sent. It waits for `restoreUnsent`, or in the tab when this composer is gone. */
    takeBack: (draft: Draft): void => {
      // By now the composer there may be the next user's.
      if (!isSigningOut && !session.hasEnded()) returnToComposer(initial.path, draft)
    },
    /** Call it during a render in which the text may be written. */
    restoreUnsent: (): void => {
      if (unsent.length === 0) return
      setUnsent([])
      setText(joinTexts(...unsentTexts, text))
      setSkill(skill ?? unsent[0]!.skill)
    },
  }
}
