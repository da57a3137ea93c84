const MAX_HEIGHT_PX = 200

/** The height of the text with the textarea's padding, whatever the textarea's own height is. */
export const measureScrollHeight = (textarea: HTMLTextAreaElement): number => {
  const { height } = textarea.style
  const holder = textarea.parentElement!
  // Otherwise the conversation above would grow for a moment, and lose its place at the bottom.
  holder.style.minHeight = `${holder.offsetHeight}px`
  textarea.style.height = "0"
  const { scrollHeight } = textarea
  textarea.style.height = height
  holder.style.minHeight = ""
  return scrollHeight
}

export const fitTextareaHeight = (textarea: HTMLTextAreaElement, isUnbounded: boolean): void => {
  if (isUnbounded && textarea.value === "") {
    Object.assign(textarea.style, { height: "", overflowY: "hidden" })
    return
  }
  const needed = measureScrollHeight(textarea)
  const cap = isUnbounded ? Infinity : Math.min(MAX_HEIGHT_PX, window.innerHeight / 4)
  Object.assign(textarea.style, { height: `${Math.min(needed, cap)}px`, overflowY: needed > cap ? "auto" : "hidden" })
}

export const scrollCaretIntoView = (textarea: HTMLTextAreaElement, caret: number): void => {
  const { selectionEnd, selectionStart, value } = textarea
  textarea.value = value.slice(0, caret)
  const heightToCaret = measureScrollHeight(textarea)
  textarea.value = value
  textarea.setSelectionRange(selectionStart, selectionEnd)
  textarea.scrollTop = Math.max(0, heightToCaret - textarea.clientHeight)
}
