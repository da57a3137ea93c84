export const COACHMARK_GAP_PX = 12
export const COACHMARK_WIDTH_PX = 344
const WINDOW_MARGIN_PX = 16

type Anchor = Pick<DOMRect, "bottom" | "right" | "top">

/** Beside the row; below it where the window has no room for that. */
export const cardPlace = ({ bottom, right, top }: Anchor, windowWidth: number) => {
  const beside = right + COACHMARK_GAP_PX
  if (beside + COACHMARK_WIDTH_PX + WINDOW_MARGIN_PX <= windowWidth) return { left: beside, top }
  return { left: Math.max(right - COACHMARK_WIDTH_PX, WINDOW_MARGIN_PX), top: bottom + COACHMARK_GAP_PX }
}
