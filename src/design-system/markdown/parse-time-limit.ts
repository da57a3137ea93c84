type Code = number | null
type State = (code: Code) => State | undefined

interface Processor {
  readonly data: () => object
}

/** Too short to take long, whatever it holds. On a busy machine the time says little about so short a text. */
const UNLIMITED_LENGTH = 5000

/** An ordinary document takes about a seventh of this, but a laptop may be busy with a video call. */
const MS_PER_CHARACTER = 0.01

/**
 * Some texts, such as thousands of brackets that never close, take the parser quadratic time. This syntax matches
 * nothing: the parser tries it again and again on its way through the text, and it ends a parse that takes too long.
 */
export const limitParseTime = (source: string) =>
  function (this: Processor): void {
    if (source.length <= UNLIMITED_LENGTH) return
    const deadline = performance.now() + Math.max(1000, source.length * MS_PER_CHARACTER)
    let tries = 0
    const nothing = {
      name: "parseTimeLimit",
      tokenize: (_effects: unknown, _ok: State, nok: State) => (code: Code) => {
        if (++tries % 32 === 0 && performance.now() > deadline) throw new RangeError("Markdown takes too long to parse")
        return nok(code)
      },
    }
    const data: { micromarkExtensions?: Array<unknown> } = this.data()
    ;(data.micromarkExtensions ??= []).push({
      document: { null: nothing },
      flow: { null: nothing },
      text: { null: nothing },
    })
  }
