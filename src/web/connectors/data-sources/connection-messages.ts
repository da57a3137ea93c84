export const CONNECT_START_FAILED_MESSAGE = "Unable to start the connection. Please try again."
export const CONNECT_FINISH_FAILED_MESSAGE = "Unable to finish connecting. Please try again."
export const DISCONNECT_FAILED_MESSAGE = "Unable to disconnect. Please try again."
export const APPROVAL_LINK_FAILED_MESSAGE = "Unable to load the approval link. Please try again."
export const APPROVAL_REQUEST_FAILED_MESSAGE = "Unable to record the request. Please try again."
export const CONNECTION_UNVERIFIED_MESSAGE = "Connection could not be verified. Please start again from Settings."
export const CONNECT_STORAGE_FAILED_MESSAGE = "Unable to start the connection. Check your browser's storage settings."
export const ORG_CREDENTIAL_MISSING_MESSAGE =
  "Your organization hasn't added its connector credentials yet. Ask an admin to add them under Connector setup."

export type CredentialAction = "save" | "clear"

export const credentialErrorMessage = (action: CredentialAction, errorTag: string | null): string => {
  if (errorTag === "OrganizationCredentialUnsupported") return "This connector does not use organization credentials."
  if (errorTag === "ProviderUnavailable") return "This connector is temporarily unavailable. Try again shortly."
  if (action === "clear") return "Unable to clear the credentials. Please try again."
  return errorTag === "HttpApiDecodeError"
    ? "Enter the Key and Secret exactly as the connector showed them — no spaces or line breaks."
    : "Unable to save the credentials. Please try again."
}
