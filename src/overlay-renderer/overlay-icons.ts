/** All that the page draws with. The build puts each drawing into the script, so none is ever fetched. */
export const OVERLAY_ICONS = {
  close: "ph:x",
  stop: "ph:stop",
  question: "ph:question",
  history: "ph:clock-counter-clockwise",
  error: "ph:x-circle",
  copy: "ph:copy",
  busy: "ph:circle-notch",
  caretDown: "ph:caret-down",
  caretUp: "ph:caret-up",
} as const
