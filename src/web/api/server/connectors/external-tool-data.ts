const BLOCK =
  /^\s*\[Begin external tool data ([\da-fA-F]+)(?![\da-fA-F])[^\]]*\]\r?\n(.*?)\r?\n\[End external tool data \1\]\s*$/s

/** The connection service fences a tool's result, so that the assistant takes it as data. A parser needs it bare. */
export const unwrapExternalToolData = (text: string): string => BLOCK.exec(text)?.[2] ?? text
