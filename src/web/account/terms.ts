import { useAtomRefresh, useAtomValue } from "@effect/atom-react"
import { Cause } from "effect"
import { AsyncResult } from "effect/reactivity"
import { ApiClient } from "#web/api/client/api-client.ts"
import { TermsAcceptanceGroup } from "#web/api/team/terms-acceptance-group.ts"
import { MAX_SIGNER_NAME_LENGTH } from "#web/api/team/terms.ts"
import { emailLocalPart } from "./email-local-part.ts"
import { isReading } from "./read-states.ts"
import { useSave } from "./use-save.ts"

export const termsStatusAtom = ApiClient.query(TermsAcceptanceGroup, "getTermsStatus", {})

export const useTermsStatus = () => {
  const result = useAtomValue(termsStatusAtom)
  return {
    accepted: AsyncResult.isSuccess(result) && result.value.accepted,
    isLoading: isReading(result),
    error: AsyncResult.isFailure(result) ? Cause.squash(result.cause) : null,
  }
}

const sendAcceptance = (signerName: string) =>
  ApiClient.mutation(TermsAcceptanceGroup, "acceptTerms")({ payload: { signerName } })

export const useAcceptTerms = () => {
  const { save, isSaving, error } = useSave(sendAcceptance, "Failed to accept terms", useAtomRefresh(termsStatusAtom))
  return { acceptTerms: save, isSubmitting: isSaving, error }
}

export const tidySignerName = (text: string): string | null => {
  const name = text.trim()
  return name !== "" && name.length <= MAX_SIGNER_NAME_LENGTH ? name : null
}

/** Nobody is asked to type a name: the acceptance is signed with the one that the account already has. */
export const signerNameOf = (displayName: string, email: string): string | null =>
  tidySignerName(displayName) ?? tidySignerName(emailLocalPart(email))
