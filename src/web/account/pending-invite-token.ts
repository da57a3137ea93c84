import { readSessionStorageItem, removeSessionStorageItem } from "#web/base/storage/browser-storage.ts"

/** The invitation pages keep the token here while the invitee signs in. */
export const PENDING_INVITE_TOKEN_KEY = "orvo.invitations.pendingToken"

export const readPendingInviteToken = (): string | null =>
  readSessionStorageItem(PENDING_INVITE_TOKEN_KEY, (token) => token || null)

export const dropPendingInviteToken = (): void => removeSessionStorageItem(PENDING_INVITE_TOKEN_KEY)
