import { contextTexts } from "../../context/held-context.ts"
import { threadHolder } from "../../context/item-store.ts"
import { canOpen } from "../../library/entry-access.ts"
import type { Turn } from "../turns/turn.ts"
import { wordsOf } from "./accounts.ts"

export interface Document {
  readonly name: string
  readonly text: string
}

/**
 * All documents that the assistant can read in this thread: the files of its messages (latest first), the artifacts
 * attached from the library, and the context documents of the thread and its workspace.
 */
export const threadDocuments = ({ person, thread, world }: Turn): ReadonlyArray<Document> => {
  const attached = world.assistant
    .attachmentsIn(thread.id)
    .map(({ extractedText, filename }) => ({ name: filename, text: extractedText }))
  const fromLibrary = world.library.attachments.flatMap(({ entry, threadId }) =>
    threadId === thread.id &&
    entry.type === "artifact" &&
    world.library.artifacts.includes(entry) &&
    canOpen(entry, person)
      ? [entry]
      : [],
  )
  return [...attached.toReversed(), ...fromLibrary, ...contextTexts(world, threadHolder(thread))]
}

export const readDocument = ({ steps }: Turn, { name }: Document): void =>
  void steps.push({ toolName: "read_document", label: `Reading ${name}`, args: { name } })

interface Passage {
  readonly text: string
  readonly heading: string
}

/** A document's sentences and list items, without markup. Headings and rules are left out. */
const readPassages = (text: string): ReadonlyArray<Passage> => {
  // A first line that stands alone may be a title. It is also kept, because a note's first point looks the same.
  let heading = /^.*[^.!?\s](?=\s*\n\s*\n)/.exec(text.trim())?.[0] ?? ""
  return text.split("\n").flatMap((line) => {
    if (/^\s*#/.test(line)) heading = line
    if (/^\s*(#|```)/.test(line)) return []
    const bare = line
      .replace(/^\s*([-*>]|\d+\.)\s+/, "")
      .replace(/[*`]/g, "")
      .trim()
    // Doesn't split at question marks, so that a question and its answer are one passage.
    const passages = bare.split(/(?<=[.!])\s+/).filter((passage) => wordsOf(passage).length >= 3)
    return passages.map((passage) => ({ text: passage, heading }))
  })
}

export const passagesOf = (text: string): ReadonlyArray<string> => readPassages(text).map((passage) => passage.text)

const FILLERS = new Set(
  wordsOf(`about and any are can did document does file for from has have how many much please say says tell that the their
    there they this was what when where which who why will with you your`),
)

/** Words are truncated, so that "renews" matches "renewal". */
const stemsOf = (text: string) =>
  new Set(
    wordsOf(text).flatMap((word) => (word.length < 3 || FILLERS.has(word) ? [] : word.replace(/s$/, "").slice(0, 5))),
  )

/** The passages that have the most words in common with the question. Their headings count too. */
export const passagesAbout = (question: string, text: string): ReadonlyArray<string> => {
  const wanted = stemsOf(question)
  const scored = readPassages(text).map((passage) => ({
    text: passage.text,
    score: [...stemsOf(`${passage.heading} ${passage.text}`)].filter((stem) => wanted.has(stem)).length,
  }))
  const best = scored.reduce((most, { score }) => Math.max(most, score), 1)
  return scored.filter(({ score }) => score === best).map((passage) => passage.text)
}
