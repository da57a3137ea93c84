import { attention } from "micromark-core-commonmark"
import type { Code, Extension, Token, Tokenizer } from "micromark-util-types"

/** Half of a surrogate pair counts too: it is an emoji, or a rare Chinese character. */
export const CJK = /[\p{sc=Han}\p{sc=Hangul}\u3000-\u30ff\uff00-\uffef\ud800-\udfff]/u

const isCjk = (code: Code) => code !== null && code > 0 && CJK.test(String.fromCharCode(code))
const isSpace = (code: Code) => code === null || code < 0 || /\s/.test(String.fromCharCode(code))

/** Beside punctuation, Markdown expects a space around emphasis. Japanese and Chinese have none. */
const tokenize: Tokenizer = function (effects, ok, nok) {
  const { previous } = this
  let mark: Token
  const exit: typeof effects.exit = (type) => (mark = effects.exit(type))
  const finish = (code: Code) => {
    if (isCjk(previous) || isCjk(code)) [mark._open, mark._close] = [!isSpace(code), !isSpace(previous)]
    return ok(code)
  }
  return attention.tokenize.call(this, { ...effects, exit }, finish, nok)
}

const ASTERISK = 42

/** A plugin of the parser. */
export const cjkEmphasis = () =>
  function (this: { readonly data: () => object }): void {
    const data: { micromarkExtensions?: Array<Extension> } = this.data()
    ;(data.micromarkExtensions ??= []).push({ text: { [ASTERISK]: { ...attention, tokenize } } })
  }
