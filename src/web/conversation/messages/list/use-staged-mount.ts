import { useEffect, useState } from "react"

const FIRST_MOUNT_COUNT = 20
const MOUNT_PER_FRAME = 4

/**
 * How many of the first messages aren't mounted yet. A thread opens with its last ones, and the earlier ones follow a few
 * in each frame. An older page isn't staged, because the user waits for it.
 */
export const useStagedMount = (threadId: string, count: number): number => {
  const openedId = count > 0 ? threadId : null
  const beyondFirstMount = Math.max(0, count - FIRST_MOUNT_COUNT)
  const [stage, setStage] = useState({ openedId, waiting: beyondFirstMount })
  if (stage.openedId !== openedId || stage.waiting > beyondFirstMount) setStage({ openedId, waiting: beyondFirstMount })

  useEffect(() => {
    if (stage.waiting === 0) return
    const next = { ...stage, waiting: Math.max(0, stage.waiting - MOUNT_PER_FRAME) }
    const frame = requestAnimationFrame(() => setStage(next))
    return () => cancelAnimationFrame(frame)
  }, [stage])

  return stage.waiting
}
