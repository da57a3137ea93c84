/** A textarea can't tell where its caret is, so this measures the text before it. */
export const scrollCaretIntoView = (textarea: HTMLTextAreaElement, caret: number): void => {
  const { selectionEnd, selectionStart, value } = textarea
  const visibleHeight = textarea.clientHeight
  const holder = textarea.parentElement!
  // Otherwise the conversation above would grow for a moment, and lose its place at the bottom.
  holder.style.minHeight = `${holder.offsetHeight}px`
  textarea.value = value.slice(0, caret)
  const heightToCaret = textarea.scrollHeight
  textarea.value = value
  holder.style.minHeight = ""
  textarea.setSelectionRange(selectionStart, selectionEnd)
  textarea.scrollTop = Math.max(0, heightToCaret - visibleHeight)
}
