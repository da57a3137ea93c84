export const CONTENT_KIND_LABELS = {
  document: "Document",
  compound: "Compound",
  transcript: "Transcript",
  media: "Media",
  structured: "Structured",
  memory_fact: "Memory",
  memory_candidate: "Memory",
} as const
export type LabelledContentKind = keyof typeof CONTENT_KIND_LABELS

const isLabelled = (kind: string): kind is LabelledContentKind => Object.hasOwn(CONTENT_KIND_LABELS, kind)

export const normalizeContentKind = (kind: string): LabelledContentKind => {
  if (isLabelled(kind)) return kind
  console.warn("Unrecognized content kind, falling back to document", { kind })
  return "document"
}

/** The backend adds a hash to distinguish two uploads with the same name. Users don't need to see it. */
export const stripContentHashSuffix = (label: string): string =>
  label.replace(/ \[sha256:[0-9a-f]+\](?:\[srv:\d+\])?$/i, "")

export interface LabelledSource {
  readonly kind: string
  readonly label?: string | null | undefined
  readonly sourceRef?: { readonly label?: string | null | undefined } | null | undefined
}

export const sourceDisplayLabel = (item: LabelledSource): string => {
  const label = item.sourceRef?.label || item.label
  return label ? stripContentHashSuffix(label) : CONTENT_KIND_LABELS[normalizeContentKind(item.kind)]
}
