import { RegistryContext, useAtomMount, useAtomValue } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { Atom } from "effect/reactivity"
import { use } from "react"
import { profileNameAtom } from "#web/account/auth-actions.ts"
import { useCurrentUser } from "#web/account/current-user.ts"
import { useOnboardingStatus } from "#web/account/use-onboarding-status.ts"
import { userDisplayName } from "#web/account/user-display-name.ts"
import { useUserProfile } from "#web/account/user-profile.ts"
import { failureText } from "#web/api/client/failures.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import { MAX_MESSAGE_LENGTH } from "#web/api/threads/message-length.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import { type CreateThreadOptions, useThreadActions } from "#web/threads/actions/use-thread-actions.ts"
import { threadLocation } from "#web/threads/thread-location.ts"
import { threadNavQuery } from "#web/threads/thread-queries.ts"
import { useDocumentAttachments } from "../composer/attachments/use-document-attachments.ts"
import { useWindowFileDrop } from "../composer/attachments/use-window-file-drop.ts"
import { useDraftPlace } from "../composer/kept-draft.ts"
import { tooLong } from "../engine/turn-failures.ts"

export interface StartOptions {
  readonly title?: string
  readonly initialMessage?: string
  readonly attachmentsData?: ReadonlyArray<MessageAttachmentInput> | undefined
}

const startFailure = (_: unknown, { content = "" }: { readonly content?: string } = {}) => ({
  title: "Couldn't start a new thread",
  description:
    content.length > MAX_MESSAGE_LENGTH ? tooLong(content.length).message : "Something went wrong. Please try again.",
})

/** Whether the composer at this place is starting a thread. The user may have left it and returned meanwhile. */
const isStartingAtom = Atom.family((_place: string) => Atom.keepAlive(Atom.make(false)))

/** A thread is created only with its first message. The backend starts the reply, and the thread's page attaches to it. */
export const useStartThread = (workspaceId: string | null = null) => {
  const registry = use(RegistryContext)
  const navigate = useNavigate()
  const isMounted = useIsMounted()
  const user = useCurrentUser()
  const signInName = useQuery(profileNameAtom).data
  const { isLoading: isProfileLoading, profile, updateProfile } = useUserProfile()
  const place = useDraftPlace()
  const { attachments, removeFile, selectFile } = useDocumentAttachments(workspaceId)
  const { isDragging } = useWindowFileDrop((files) => files.forEach((file) => selectFile(file)))
  const { create: createThread } = useThreadActions()
  useAtomMount(threadNavQuery) // A thread whose creation isn't answered is looked for there.
  const create = useWrite(createThread, { failureToast: startFailure })
  const isCreating = useAtomValue(isStartingAtom(place))

  const openThread = (threadId: string) =>
    navigate({ ...threadLocation(threadId, workspaceId || null), replace: true }).catch((error: unknown) =>
      console.error("useStartThread: navigation failed", { error: failureText(error) }),
    )

  /** Answers whether the thread was created. */
  const startThread = async ({ attachmentsData, initialMessage, title }: StartOptions = {}): Promise<boolean> => {
    if (registry.get(isStartingAtom(place))) return false
    registry.set(isStartingAtom(place), true)
    void updateProfile({ defaultModality: "text" })
    const request: CreateThreadOptions = {
      workspaceId,
      ...(title !== undefined && { title }),
      ...(initialMessage !== undefined && { content: initialMessage }),
      ...(attachmentsData?.length ? { attachments: attachmentsData } : {}),
    }
    const result = await create.run(request)
    const allowNext = () => registry.set(isStartingAtom(place), false)
    if (!result.ok) {
      if (result.isAbandoned) return false
      console.error("useStartThread: create failed", { error: failureText(result.error) })
      allowNext()
      return false
    }
    if (attachmentsData?.length) for (const { id } of attachments) removeFile(id)
    // Not awaited: it may reload the app, and the composer empties itself only on this function's answer.
    if (isMounted()) void openThread(result.value.id).then(allowNext)
    else allowNext()
    return true
  }

  return {
    firstName: (profile?.displayName?.trim() || userDisplayName({ name: signInName, email: user?.email })).split(
      /\s+/,
    )[0]!,
    // The name from the sign-in takes no request, and is nearly always that of the profile.
    isNameSettled: Boolean(signInName) || !isProfileLoading,
    isOnboardingComplete: useOnboardingStatus().isComplete,
    startThread,
    /** The composer's `onSend`. */
    handleSend: (content: string, attachmentsData?: StartOptions["attachmentsData"]) =>
      startThread({ initialMessage: content, attachmentsData }),
    isCreating,
    attachments,
    selectFile,
    removeFile,
    isDragging,
  }
}

export type ThreadStart = ReturnType<typeof useStartThread>

/** The props of a `MessageComposer` that starts a thread. */
export const startComposerProps = (start: ThreadStart) => ({
  onSend: start.handleSend,
  onCancel: () => {},
  isGenerating: false,
  isSending: start.isCreating,
  disabled: start.isCreating,
  connectOffers: { threadId: null },
  attachments: start.attachments,
  onFileSelect: start.selectFile,
  onFileRemove: start.removeFile,
})
