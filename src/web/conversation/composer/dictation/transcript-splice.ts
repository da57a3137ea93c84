/** The composer's text, cut at the selection with which the dictation began. */
export interface Splice {
  readonly before: string
  readonly selected: string
  readonly after: string
}

interface SplicedText {
  readonly text: string
  readonly selectionStart: number
  readonly selectionEnd: number
}

export const joinTranscript = (heard: string, more: string): string => [heard, more.trim()].filter(Boolean).join(" ")

export const spliceTranscript = (
  { before, selected, after }: Splice,
  committed: string,
  interim: string,
): SplicedText => {
  const dictated = joinTranscript(committed, interim)
  if (dictated === "") {
    return { text: before + selected + after, selectionStart: before.length, selectionEnd: (before + selected).length }
  }
  const upToCaret = before + (/\S$/.test(before) ? " " : "") + dictated
  const text = upToCaret + (/^\S/.test(after) ? " " : "") + after
  return { text, selectionStart: upToCaret.length, selectionEnd: upToCaret.length }
}
