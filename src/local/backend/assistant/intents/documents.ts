import { clipped } from "#contract/common/text.ts"
import { IMAGE_FILE_TYPES } from "#web/api/uploads/file-types.ts"
import { asPlainMarkdown } from "../../companion/reading/spoken-lines.ts"
import { wordsOf } from "../knowledge/accounts.ts"
import { type Document, passagesAbout, passagesOf, readDocument, threadDocuments } from "../knowledge/read-documents.ts"
import type { Reply, Turn } from "../turns/turn.ts"
import { bold, bullets, counted, paragraphs, toDepth } from "../wording.ts"
import type { Intent } from "./intent.ts"
import { WORKSPACE } from "./workspace.ts"

const PASSAGE_MAX = 400
const ASKS_FOR_SUMMARY = /^$|\b(summar\w+|overview|gist|key points|what['’]?s? (is )?(in|this))\b/i

const quotes = (turn: Turn, passages: ReadonlyArray<string>) =>
  bullets(
    toDepth(turn, passages).map((passage) =>
      asPlainMarkdown(passage.length > PASSAGE_MAX ? `${clipped(passage, PASSAGE_MAX)}…` : passage),
    ),
  )

const isImage = ({ name }: Document) =>
  IMAGE_FILE_TYPES.some(({ extensions }) => extensions.some((extension) => name.toLowerCase().endsWith(extension)))

/** The opening of the document, then its passages with figures, which matter most to a seller. */
const summaryOf = (turn: Turn, { name, text }: Document): string => {
  const [opening = text.trim(), ...rest] = passagesOf(text)
  if (!opening) return `${bold(name)} has no text that I can read.`
  const figuresFirst = rest.toSorted((one, other) => Number(/\d/.test(other)) - Number(/\d/.test(one)))
  return paragraphs(
    `${bold(name)} has ${counted(wordsOf(text).length, "word")}. Its main points:`,
    quotes(turn, [opening, ...figuresFirst]),
  )
}

const findingsIn = (turn: Turn, documents: ReadonlyArray<Document>): string =>
  paragraphs(
    ...documents.map(({ name, text }) => {
      const found = passagesAbout(turn.text, text)
      return found.length > 0 && paragraphs(`${bold(name)} says:`, quotes(turn, found))
    }),
  )

const answerFrom = (turn: Turn, documents: ReadonlyArray<Document>): Reply => {
  for (const document of documents) readDocument(turn, document)
  const images = documents.filter(isImage)
  const texts = documents.filter((document) => !isImage(document))
  const summaries = () => texts.map((document) => summaryOf(turn, document))
  const text =
    texts.length === 0 || ASKS_FOR_SUMMARY.test(turn.text)
      ? paragraphs(...summaries())
      : findingsIn(turn, texts) || paragraphs("I found no passage on that.", ...summaries())
  const unseen = images.map(({ name }) => `${bold(name)} is an image, and the local stand-in can't see what it shows.`)
  return { title: `About ${documents[0]!.name}`, text: paragraphs(text, ...unseen) }
}

/** For a message that has files attached, or mentions the thread's files. */
export const documents: Intent = {
  cue: /(?:)/,
  answer: (turn) => {
    const all = threadDocuments(turn)
    const last = turn.thread.messages.findLast(({ role }) => role === "user")
    const justAttached = all.slice(0, last?.attachments?.length ?? 0).toReversed()
    if (justAttached.length > 0) return answerFrom(turn, justAttached)
    const named = all.filter(({ name }) => turn.text.includes(name))
    if (named.length > 0) return answerFrom(turn, named)
    // Requests to catch up on a workspace may mention documents too.
    if (WORKSPACE.some(({ cue }) => cue.test(turn.text))) return null
    return all.length > 0 && /\b(files?|documents?|attach\w+|pdf)\b/i.test(turn.text)
      ? answerFrom(turn, all.slice(0, 3))
      : null
  },
}

/** Searches the thread's documents for the answer to a question that no other intent recognises. */
export const searchDocuments: Intent = {
  cue: /\S/,
  answer: (turn) => {
    const all = threadDocuments(turn).filter((document) => !isImage(document))
    const useful = ASKS_FOR_SUMMARY.test(turn.text)
      ? all
      : all.filter(({ text }) => passagesAbout(turn.text, text).length > 0)
    return useful.length > 0 ? answerFrom(turn, useful.slice(0, 3)) : null
  },
}
