import { RequestClient } from "#web/api/client/request-client.ts"
import { TermsAcceptanceGroup } from "#web/api/team/terms-acceptance-group.ts"

/** Apart from its hooks, because the entry starts this read and the login page needs none of them. */
export const termsStatusAtom = RequestClient.query(TermsAcceptanceGroup, "getTermsStatus", {})
