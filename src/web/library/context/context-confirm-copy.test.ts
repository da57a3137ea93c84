import { expect, test } from "vitest"
import { removeFromWorkspaceCopy } from "./context-confirm-copy.ts"

test.for([
  [undefined, "Removes this context from every thread in this workspace."],
  [0, "This workspace has no threads yet, so no conversation is affected."],
  [1, "Removes this context from the 1 thread in this workspace."],
  [4, "Removes this context from all 4 threads in this workspace."],
] as const)("a removal from a workspace with %s threads", ([count, body]) => {
  expect(removeFromWorkspaceCopy("a.txt", count).body).toBe(body)
})
