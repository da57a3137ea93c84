import { Schema } from "effect"
import { useState } from "react"
import type { QuestionSequenceAction } from "#web/api/actions/action-records.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import { questionSequenceKey } from "./question-sequence.ts"

/** The written text stays while an option is chosen, so that switching back restores it. */
const AnswerDraft = Schema.Struct({
  /** The position among the question's choices, where the one after the options is the user's own answer. */
  choice: Schema.NullOr(Schema.Finite),
  text: Schema.String,
})
export type AnswerDraft = typeof AnswerDraft.Type

const SequenceProgress = Schema.Struct({ index: Schema.Finite, drafts: Schema.Array(AnswerDraft) })
type SequenceProgress = typeof SequenceProgress.Type

const StoredProgress = Schema.fromJsonString(Schema.Struct({ questions: Schema.String, ...SequenceProgress.fields }))

/** How far the user has come with a thread's questions. It is kept while they look at something else. */
export const useSequenceProgress = (threadId: string, sequence: QuestionSequenceAction) => {
  const questions = questionSequenceKey(sequence)
  const stored = storedValue({ key: `question-sequence:${threadId}`, schema: StoredProgress, perUser: true })
  const [progress, setProgress] = useState((): SequenceProgress => {
    const kept = stored.read()
    return kept?.questions === questions
      ? kept
      : { index: 0, drafts: sequence.questions.map(() => ({ choice: null, text: "" })) }
  })
  return {
    ...progress,
    change: (fields: Partial<SequenceProgress>): void => {
      const next = { ...progress, ...fields }
      setProgress(next)
      stored.write({ questions, ...next })
    },
    forget: (): void => void stored.write(null),
  }
}
