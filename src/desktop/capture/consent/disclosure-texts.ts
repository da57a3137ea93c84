import { createHash } from "node:crypto"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { desktopConfig } from "../../shell/desktop-config.ts"

/** The advice that the user is shown. */
export const HARDCODED_DISCLOSURE = "Let other participants know that you're transcribing this call."
export const DISCLOSURE_TEXT_VERSION = "1.0"

/** The notice that is posted in the Zoom chat. */
export const RECORDING_CONSENT_MESSAGE =
  `I'm using ${PRODUCT_NAME} by Kelvra (https://${desktopConfig.productDomain}/) to record and transcribe this call. ` +
  "By staying on this call you're agreeing to be recorded, let me know if you'd like me to stop."

/** A hash of the wording, so that every audit record identifies the text that the participants saw. */
export const RECORDING_CONSENT_MESSAGE_VERSION = createHash("sha256")
  .update(RECORDING_CONSENT_MESSAGE)
  .digest("hex")
  .slice(0, 12)
