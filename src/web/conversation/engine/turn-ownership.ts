/** "attach": the turn was begun elsewhere, or before this page looked. */
export type TurnOwner = "user" | "attach"

export type TurnOwnership =
  | { readonly status: "idle" }
  | { readonly status: "attaching"; readonly owner: "attach" }
  | { readonly status: "generating"; readonly owner: TurnOwner }

export type OwnershipEvent = "USER_SEND" | "ATTACH_FOUND" | "GENERATING" | "RESET"

export const IDLE: TurnOwnership = { status: "idle" }

export const nextOwnership = (now: TurnOwnership, event: OwnershipEvent): TurnOwnership => {
  switch (event) {
    case "USER_SEND":
      return { status: "generating", owner: "user" }
    case "ATTACH_FOUND":
      // Only an idle thread is claimed, so a turn under way keeps its owner.
      return now.status === "idle" ? { status: "attaching", owner: "attach" } : now
    case "GENERATING":
      // The owner carries over: attaching becomes generating under "attach". Idle has none to
      // carry, so it stays idle.
      return now.status === "idle" ? now : { status: "generating", owner: now.owner }
    case "RESET":
      return IDLE
  }
}

/**
 * A turn left to the idle poll was reset, so its stored reply counts as "attach" even if the user
 * sent the message.
 */
export const ownerOf = (ownership: TurnOwnership): TurnOwner =>
  ownership.status === "idle" ? "attach" : ownership.owner
