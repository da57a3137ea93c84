import { type RefObject, useEffect, useEffectEvent, useState } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { PromptHotkeysStatePayload } from "#contract/overlay/quick-prompt.ts"
import { useBridgePush, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import type { ComposerPrompt } from "./composer-prompt.ts"

const PROMPT_KEY_BY_LETTER = new Map([
  ["r", "what-next"],
  ["s", "tell-me-what-to-say"],
])

interface Options {
  readonly isLive: boolean
  readonly prompts: ReadonlyArray<ComposerPrompt>
  readonly isDictating: boolean
  readonly textareaRef: RefObject<HTMLTextAreaElement | null>
}

/** The page takes the shortcuts itself unless the desktop app has registered them for the whole computer. */
export const useLiveCallHotkeys = ({ isLive, prompts, isDictating, textareaRef }: Options): void => {
  const [isRegistered, setRegistered] = useState(false)
  useBridgePush(useDesktopBridge(), IpcChannel.PromptHotkeysStateChanged, PromptHotkeysStatePayload, ({ registered }) =>
    setRegistered(registered),
  )

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!(event.ctrlKey || event.metaKey) || !event.shiftKey) return
    const prompt = prompts.find(({ key }) => key === PROMPT_KEY_BY_LETTER.get(event.key.toLowerCase()))
    if (!prompt) return
    // Also when nothing is selected: the browser's own Ctrl+Shift+R would reload the page in the middle of a call.
    event.preventDefault()
    const isFocusHere = [null, document.body, textareaRef.current].some((element) => element === document.activeElement)
    if (isFocusHere && !prompt.disabled && !isDictating) prompt.onSelect()
  })

  const isListening = isLive && !isRegistered
  useEffect(() => {
    if (!isListening) return
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    document.addEventListener("keydown", listener)
    return () => document.removeEventListener("keydown", listener)
  }, [isListening])
}
