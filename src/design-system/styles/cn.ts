import { type ClassValue, clsx } from "clsx"
import { extendTailwindMerge } from "tailwind-merge"

const TYPE_STYLES = [
  "display",
  "greeting",
  "section",
  "title",
  "nav",
  "menu",
  "button",
  "label",
  "body",
  "body-emphasis",
  "helper",
  "helper-emphasis",
  "micro",
  "badge",
  "compact",
  "compact-button",
]

/**
 * `tailwind-merge` has to know which of our tokens belong to one group; otherwise two conflicting classes would both
 * remain.
 */
const merge = extendTailwindMerge<"type">({
  extend: {
    theme: {
      radius: ["large", "br-24"],
      shadow: ["menu", "dialog", "dock"],
      ease: ["default", "settle", "fall", "rise"],
      container: ["document", "page", "agenda"],
      spacing: ["nav", "nav-collapsed", "side-panel"],
      animate: [
        "spin-slow",
        "give",
        "collapsible-down",
        "collapsible-up",
        "marker-breathe",
        "marquee",
        "marquee-smooth",
        "fade-in",
        "fade-out",
        "fade-rise",
        "thinking-dot",
        "skeleton",
      ],
    },
    classGroups: {
      z: [{ z: ["overlay", "dropdown", "dialog", "dialog-menu", "tooltip", "toast", "force-upgrade"] }],
      duration: [{ duration: ["hover", "plate", "underline", "give"] }],
      type: [{ type: TYPE_STYLES }],
    },
  },
})

/** Joins classes; of two of the same kind the later one stays. A caller's class therefore goes last. */
export const cn = (...inputs: ReadonlyArray<ClassValue>): string => merge(clsx(inputs))
