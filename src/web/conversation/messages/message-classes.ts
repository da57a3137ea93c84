/** Four fifths of the column, and all of a narrow one, where a fifth can't be spared. */
export const REPLY_WIDTH = "max-w-[max(80%,24rem)]"

/** The parts of one message, and the air below it. A streaming reply has the same, so it doesn't move when it ends. */
export const MESSAGE_STACK = "flex flex-col gap-3 pb-5"

export const MESSAGE_ENTRANCE = "animate-[fade-rise_0.25s_ease-out]"
