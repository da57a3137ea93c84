import { RequestClient } from "#web/api/client/request-client.ts"
import { TermsAcceptanceGroup } from "#web/api/team/terms-acceptance-group.ts"

/** Separate from the hooks, because the app's entry starts this read and the login page doesn't need them. */
export const termsStatusAtom = RequestClient.query(TermsAcceptanceGroup, "getTermsStatus", {})
