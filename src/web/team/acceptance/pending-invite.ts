import { Schema } from "effect"
import {
  dropPendingInviteToken,
  PENDING_INVITE_TOKEN_KEY,
  readPendingInviteToken,
} from "#web/account/pending-invite-token.ts"
import { writeSessionStorageItem } from "#web/base/storage/browser-storage.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

// The token waits in the tab's storage during sign-in and the terms page, so that no return URL has to carry it.

export const INVITE_PATH = "/invite"
export const INVITE_LOGIN_URL = `/login?returnTo=${encodeURIComponent(INVITE_PATH)}`
export const PENDING_ACCEPT_MAX_AGE_MS = 1_800_000

/** Accept was pressed, and the terms came first. */
const pendingAccept = storedValue({
  key: "orvo.invitations.pendingAccept",
  area: "session",
  schema: Schema.fromJsonString(Schema.Struct({ token: Schema.String, selectedAt: Schema.Finite })),
})

export const storePendingInviteAccept = (token: string, now = Date.now()): void =>
  void pendingAccept.write({ token, selectedAt: now })

export const hasFreshPendingAccept = (token: string, now = Date.now()): boolean => {
  const stored = pendingAccept.read()
  return stored?.token === token && stored.selectedAt <= now && now - stored.selectedAt <= PENDING_ACCEPT_MAX_AGE_MS
}

export const clearPendingInviteAccept = (token: string): void => {
  if (pendingAccept.read()?.token === token) pendingAccept.write(null)
}

export const storePendingInviteToken = (token: string): void => writeSessionStorageItem(PENDING_INVITE_TOKEN_KEY, token)

export const forgetPendingInviteToken = (token: string): void => {
  if (readPendingInviteToken() === token) dropPendingInviteToken()
  clearPendingInviteAccept(token)
}
