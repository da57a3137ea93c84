// The only static imports of these primitives: they share their positioning and focus code, so one import elsewhere
// would put most of it back on the first screen.
export * as Menu from "radix-ui/dropdown-menu"
export * as Popover from "radix-ui/popover"
export * as Toast from "radix-ui/toast"
export * as Tooltip from "radix-ui/tooltip"
