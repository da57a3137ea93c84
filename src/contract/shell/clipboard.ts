import { Schema } from "effect"
import { nonEmptyTextUpTo } from "../common/field-kinds.ts"

export const CLIPBOARD_MAX_TEXT_LENGTH = 10_000_000

export const ClipboardWritePayload = Schema.Struct({ text: nonEmptyTextUpTo(CLIPBOARD_MAX_TEXT_LENGTH) })
export type ClipboardWritePayload = typeof ClipboardWritePayload.Type
