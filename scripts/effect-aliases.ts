import type { Plugin } from "vite"

const TOP_LEVEL_PROPERTY_READ = /^(export const \w+ =) (.+\.\w+);$/gm

/**
 * Effect exports a few aliases such as `runtime.withReactivity`. The bundler must assume that reading a property has a
 * side effect, so it keeps the code behind such an alias even if nothing imports it. Disabling that assumption for the
 * whole build would also drop the reads of `offsetHeight` that force a layout.
 */
export const dropUnusedEffectAliases = (): Plugin => ({
  name: "orvo-effect-aliases",
  transform: {
    filter: { id: /\/effect\/dist\/(reactivity\/Atom|http\/HttpRouter)\.js$/ },
    handler: (code) => ({ code: code.replace(TOP_LEVEL_PROPERTY_READ, "$1 /*#__PURE__*/ (() => $2)();"), map: null }),
  },
})
