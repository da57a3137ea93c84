import { formatMessagedAbout } from "#web/api/assistance/companion.ts"
import type { Turn } from "#web/threads/messages/turn-counts.ts"
import { type TranscriptLine, transcriptLineKey } from "../transcript/transcript-line.ts"

/** The message to scroll to for a line that the user has asked about. */
export const askedLineMessageId = (
  line: TranscriptLine,
  messagedLineMessageIds: ReadonlyMap<string, string>,
  messages: ReadonlyArray<Turn>,
): string | null => {
  const question = formatMessagedAbout(line.speakerName, line.text)
  return (
    messagedLineMessageIds.get(transcriptLineKey(line)) ??
    messages.find(({ content, role }) => role === "user" && content === question)?.id ??
    null
  )
}
