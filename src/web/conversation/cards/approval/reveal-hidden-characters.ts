/** Without the joiners and presentation selectors, which emoji and some scripts need. */
const HIDDEN = /(?!\u200c|\u200d|\ufe0e|\ufe0f)\p{Default_Ignorable_Code_Point}/gu

const escapeUnit = (unit: string) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`

/**
 * Writes the characters that draw nothing as JSON escapes. The user approves what they read: a direction override can
 * make one address read as another, and tag characters can carry a whole instruction unseen.
 */
export const revealHiddenCharacters = (text: string): string =>
  text.replace(HIDDEN, (character) => character.split("").map(escapeUnit).join(""))
