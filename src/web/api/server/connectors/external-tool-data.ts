const BLOCK =
  /^\s*\[Begin external tool data ([\da-fA-F]+)(?![\da-fA-F])[^\]]*\]\r?\n(.*?)\r?\n\[End external tool data \1\]\s*$/s

/**
 * The connection service wraps a tool's result in markers, so that the assistant treats it as data. A parser needs it
 * without them.
 */
export const unwrapExternalToolData = (text: string): string => BLOCK.exec(text)?.[2] ?? text
