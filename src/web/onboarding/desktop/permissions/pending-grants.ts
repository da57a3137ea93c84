import { Schema } from "effect"
import { PermissionKind, type PermissionSnapshot } from "#contract/capture/permissions.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

export const PENDING_PERMISSION_GRANTS_KEY = "orvo.onboarding.pending-permission-grants"

type Kinds = ReadonlyArray<PermissionKind>

const stored = storedValue({ key: PENDING_PERMISSION_GRANTS_KEY, schema: Schema.String })

/**
 * Notes which permissions are missing, and answers with those that were and are granted now. Kept in storage, because a
 * grant of screen recording shows only after the app has restarted.
 */
export const takeNewGrants = (snapshot: PermissionSnapshot, visibleKinds: Kinds): Kinds => {
  const noted = stored.read()?.split(",") ?? []
  const missing = visibleKinds.filter((kind) => snapshot[kind] !== "granted")
  stored.write(missing.length > 0 ? missing.join(",") : null)
  return visibleKinds.filter((kind) => snapshot[kind] === "granted" && noted.includes(kind))
}
