import { loadFloatingPrimitives } from "#design-system/menus/use-floating-primitives.ts"

// Component tests see menus, tooltips and toasts at once, as a page does after its first idle moment. What happens
// before that is tested in a browser.
if (typeof document !== "undefined") await loadFloatingPrimitives()
