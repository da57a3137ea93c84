import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { MessageRole, MessageWire } from "#web/api/threads/message.ts"

/** A "system" message is drawn as a separator, such as the start of a call. */
type DisplayRole = Exclude<MessageRole, "tool">

export const PENDING_MESSAGE_PREFIX = "pending-"
/** For a text that is never stored, such as why a prompt has no answer. */
export const NOTICE_PREFIX = `${PENDING_MESSAGE_PREFIX}notice-`

/** A message as the screens draw it. A pending one has only the fields that are known before it is stored. */
export interface DisplayMessage extends Partial<
  Pick<MessageWire, "actions" | "artifactIds" | "attachments" | "postedBy" | "sourceRefs" | "toolCalls">
> {
  /** Begins with `PENDING_MESSAGE_PREFIX` until the message is stored. */
  readonly id: string
  readonly role: DisplayRole
  /** Markdown from the assistant, plain text otherwise. */
  readonly content: string
  readonly modality?: MessageWire["modality"] | undefined
  readonly resumesMessageId?: string | undefined
  readonly agendaRef?: NonNullable<MessageWire["agendaRef"]> | undefined
  readonly createdAt?: string | undefined
}

type DisplayableRecord = MessageWire & { readonly role: DisplayRole }

/** These ask the user something, so their message is shown even without text. */
const STANDALONE_ACTIONS: ReadonlySet<ConversationalAction["type"]> = new Set([
  "approval_request",
  "suggestion_chips",
  "question_sequence",
])

const hasSpeaker = (record: MessageWire): record is DisplayableRecord => record.role !== "tool"

const isDisplayable = (record: DisplayableRecord): boolean =>
  record.content.trim() !== "" || (record.actions ?? []).some(({ type }) => STANDALONE_ACTIONS.has(type))

const nullIfEmpty = <Item>(list: ReadonlyArray<Item> | null) => (list?.length ? list : null)

/** Actions of unknown types are already gone: the record's schema drops them. */
export const toDisplayMessage = (record: DisplayableRecord): DisplayMessage => ({
  id: record.id,
  role: record.role,
  content: record.content,
  modality: record.modality,
  actions: nullIfEmpty(record.actions),
  artifactIds: nullIfEmpty(record.artifactIds),
  sourceRefs: nullIfEmpty(record.sourceRefs),
  toolCalls: nullIfEmpty(record.toolCalls),
  attachments: record.attachments,
  resumesMessageId: record.resumesMessageId ?? undefined,
  agendaRef: record.agendaRef ?? undefined,
  postedBy: record.postedBy,
  createdAt: record.createdAt,
})

export const toDisplayMessages = (records: ReadonlyArray<MessageWire>): ReadonlyArray<DisplayMessage> =>
  records.filter(hasSpeaker).filter(isDisplayable).map(toDisplayMessage)

/** With those that show nothing by themselves, such as a step of the assistant that only used tools. */
export const toAllDisplayMessages = (records: ReadonlyArray<MessageWire>): ReadonlyArray<DisplayMessage> =>
  records.filter(hasSpeaker).map(toDisplayMessage)
