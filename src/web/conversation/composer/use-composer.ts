import {
  type ChangeEvent,
  type KeyboardEvent,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useState,
} from "react"
import { useFocusAfterDisabled } from "#design-system/controls/use-focus-after-disabled.ts"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import { isComposingKey } from "#web/base/is-composing-key.ts"
import { readyAttachments } from "./attachments/composer-attachment.ts"
import { registerComposerFocus } from "./composer-focus.ts"
import type { MessageComposerProps } from "./composer-props.ts"
import { messageContent } from "./composer-rules.ts"
import type { TrailingAction } from "./controls/trailing-button.tsx"
import { useComposerDictation } from "./dictation/use-composer-dictation.ts"
import { findPromptCompletion } from "./prompts/prompt-completion.ts"
import { useLiveCallHotkeys } from "./prompts/use-live-call-hotkeys.ts"
import { trackSkillChosen } from "./skills/skill-choice.ts"
import { useSlashSkillPicker } from "./skills/use-slash-skill-picker.ts"
import { useTwoRowLatch } from "./text/use-two-row-latch.ts"
import { useDraft } from "./use-draft.ts"

/** The user has opened a menu, which would close if it lost the focus, or is writing elsewhere. */
const isUserBusyElsewhere = (): boolean =>
  // While a menu opens, the focus isn't in it yet.
  document.querySelector('[aria-haspopup][aria-expanded="true"]') !== null ||
  Boolean(document.activeElement?.closest('[role="menu"], [role="dialog"], input, textarea'))

const useComposerFocus = (textareaRef: RefObject<HTMLTextAreaElement | null>, disabled: boolean) => {
  const focus = useCallback(() => textareaRef.current?.focus(), [textareaRef])
  useEffect(() => {
    // The caret of a draft that was kept would otherwise stand before it.
    const textarea = textareaRef.current!
    textarea.selectionStart = textarea.value.length
    // A composer's code can arrive long after its page.
    if (!isUserBusyElsewhere()) focus()
    return registerComposerFocus(focus)
  }, [focus, textareaRef])
  useFocusAfterDisabled(disabled)
  useLayoutEffect(() => {
    // The reply has ended, and "Stop generating" has turned into a disabled button, which can't hold the focus.
    const composer = textareaRef.current!.closest("[data-layout]")
    if (!disabled && composer?.querySelector("button:disabled:focus-visible")) focus()
  }, [disabled, focus, textareaRef])
  return focus
}

/** The draft of a composer and all that changes it. It lives here, so that a key renders nothing but the composer. */
export const useComposer = (textareaRef: RefObject<HTMLTextAreaElement | null>, props: MessageComposerProps) => {
  const { attachments = [], disabled = false, isGenerating, isSending = false, offersDictation = true } = props
  const { onCancel, onSend } = props
  const { prompts = [], stackedLayout = false, stage } = props
  const { clearSent, restoreUnsent, setSkill, setText, skill, text } = useDraft()
  const [skills, setSkills] = useState<ReadonlyArray<InvocableSkill>>([])
  const [filledKey, setFilledKey] = useState<string | null>(null)
  const focus = useComposerFocus(textareaRef, disabled)

  const latch = useTwoRowLatch(textareaRef, text, !stackedLayout)
  const isTwoRow = stackedLayout || latch.held

  const dictation = useComposerDictation({
    textareaRef,
    value: text,
    setValue: setText,
    disabled,
    offersDictation,
    onDraftTaken: latch.remember,
    onDraftRestored: latch.restore,
  })
  const { isDictating, setDraft } = dictation
  useLayoutEffect(() => {
    if (!isDictating) restoreUnsent()
  })
  useLiveCallHotkeys({ isLive: stage === "live", prompts, isDictating, textareaRef })

  const chooseSkill = (chosen: InvocableSkill | null) => {
    setSkill(chosen)
    focus()
  }
  const replaceCommand = (chosen: InvocableSkill) => {
    if (isDictating) return
    setDraft("")
    chooseSkill(chosen)
  }
  const picker = useSlashSkillPicker(text, skills, replaceCommand)
  const pickFromMenu = (chosen: InvocableSkill) => {
    trackSkillChosen(chosen, "plus_menu")
    if (picker.typingCommand) replaceCommand(chosen)
    else chooseSkill(chosen)
  }

  const clear = () => {
    setDraft("")
    setSkill(null)
  }
  const content = messageContent(text, skill)
  const canSend =
    content !== "" &&
    !disabled &&
    !isDictating &&
    !isGenerating &&
    attachments.every(({ status }) => status === "ready")

  const send = async () => {
    if (!canSend) return
    const files = readyAttachments(attachments)
    const outcome = files.length > 0 ? onSend(content, files) : onSend(content)
    // Awaiting another answer would leave the text in place for a moment.
    if ((outcome instanceof Promise ? await outcome : outcome) === false) return
    clearSent({ text, skill })
    focus()
  }

  const completion = findPromptCompletion({ stage, isTwoRow, prompts, text, filledKey })

  const onKeyDown = (event: KeyboardEvent) => {
    if (dictation.handleKeyDown(event) || isComposingKey(event.nativeEvent) || picker.handleKeyDown(event)) return
    const { altKey, ctrlKey, key, metaKey, repeat, shiftKey } = event
    if (key === "Backspace" && text === "") return setSkill(null)
    if (key === "Tab" && completion && !(shiftKey || altKey || ctrlKey || metaKey)) {
      // The key that has filled in the label may still be held down, and must not carry the focus away.
      if (completion.key === "Tab" || repeat) event.preventDefault()
      if (completion.key !== "Tab") return
      setDraft(completion.prompt.label)
      setFilledKey(completion.prompt.key)
    } else if (key === "Enter" && !shiftKey) {
      event.preventDefault()
      if (completion?.key !== "Enter") void send()
      else if (!repeat && completion.prompt.onSelect()) clear()
    }
  }

  const onChange = ({ target }: ChangeEvent<HTMLTextAreaElement>) => {
    setDraft(target.value)
    setFilledKey(null)
  }

  const stop = () => {
    // The button is about to turn into a disabled one, which can't hold the focus.
    if (document.activeElement?.matches("button:focus-visible")) focus()
    onCancel()
  }
  const trailing: TrailingAction = isGenerating
    ? { kind: "stop", isEnabled: true, run: stop }
    : isDictating
      ? { kind: "finish", isEnabled: dictation.canFinish, run: dictation.finish }
      : { kind: isSending ? "sending" : "send", isEnabled: canSend, run: () => void send() }

  return {
    text,
    skill,
    isTwoRow,
    completion,
    dictation,
    picker,
    trailing,
    focus,
    setSkills,
    chooseSkill,
    pickFromMenu,
    onChange,
    onKeyDown,
  }
}
