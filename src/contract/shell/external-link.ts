/*
 * Schemas for opening web links. An open request carries a URL, a waiting link is named by its
 * token alone, and a confirmation must carry both, so a bare token doesn't decode as one.
 */
import { Schema } from "effect"
import { HttpUrl } from "../common/url.ts"

export const ExternalLinkPayload = Schema.Struct({ url: HttpUrl })
export type ExternalLinkPayload = typeof ExternalLinkPayload.Type

/** Names a link that waits for the user's confirmation. */
export const ExternalLinkTokenPayload = Schema.Struct({ token: Schema.String })
export type ExternalLinkTokenPayload = typeof ExternalLinkTokenPayload.Type

export const ExternalLinkConfirmPayload = Schema.Struct({ url: HttpUrl, token: Schema.String })
export type ExternalLinkConfirmPayload = typeof ExternalLinkConfirmPayload.Type

export const ExternalLinkOpenedResponse = Schema.Struct({ opened: Schema.Boolean })
export type ExternalLinkOpenedResponse = typeof ExternalLinkOpenedResponse.Type
