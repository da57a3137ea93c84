import { useAtomRefresh } from "@effect/atom-react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { TermsAcceptanceGroup } from "#web/api/team/terms-acceptance-group.ts"
import { MAX_SIGNER_NAME_LENGTH } from "#web/api/team/terms.ts"
import { emailLocalPart } from "./email-local-part.ts"
import { termsStatusAtom } from "./terms-status.ts"

export const useTermsStatus = () => {
  const { data, error, isLoading, isRefreshing } = useQuery(termsStatusAtom)
  const accepted = data?.accepted ?? false
  // Right after accepting, the held "not accepted" must not send the user back to the terms.
  return { accepted, isLoading: isLoading || (isRefreshing && !accepted), error }
}

const sendAcceptance = (signerName: string) =>
  ApiClient.mutation(TermsAcceptanceGroup, "acceptTerms")({ payload: { signerName } })

const ACCEPT_ERROR = new Error("Failed to accept terms")

export const useAcceptTerms = () => {
  const { error, isPending, run } = useWrite(sendAcceptance, { reread: useAtomRefresh(termsStatusAtom) })
  return {
    acceptTerms: async (signerName: string): Promise<boolean> => (await run(signerName)).ok,
    isSubmitting: isPending,
    error: error === null ? null : ACCEPT_ERROR,
  }
}

export const tidySignerName = (text: string): string | null => {
  const name = text.trim()
  return name !== "" && name.length <= MAX_SIGNER_NAME_LENGTH ? name : null
}

/** Nobody is asked to type a name: the acceptance is signed with the one that the account already has. */
export const signerNameOf = (displayName: string, email: string): string | null =>
  tidySignerName(displayName) ?? tidySignerName(emailLocalPart(email))
