/** All icons of the page. The build bundles them, so none is fetched at run time. */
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
