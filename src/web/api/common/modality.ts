import { Schema } from "effect"

/** Whether a conversation is typed or spoken. */
export const Modality = Schema.Literals(["text", "voice"])
export type Modality = typeof Modality.Type
