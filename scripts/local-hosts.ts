import { LOCAL_HOST_SUFFIX, type LocalBackend } from "../src/local/backend/server.ts"
import type { LocalHosts } from "../src/local/desktop-shell/setting.ts"

/** Leads the app's own host names to the local backend. */
export const hostsOf = (backend: LocalBackend): LocalHosts => ({
  suffix: LOCAL_HOST_SUFFIX,
  httpOrigin: backend.origin,
  tlsAddress: backend.tlsAddress,
  certificate: backend.fingerprint,
})
