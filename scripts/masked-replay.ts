import type { Plugin } from "vite"

const RECORDER = "@amplitude/rrweb-record/dist/rrweb-record.js"
/** Ends the options with which the recorder reads an added element. */
const OPTIONS_OF_ADDED = /maskInputFn: this\.maskInputFn,(?=\s*slimDOMOptions: this\.slimDOMOptions)/

/**
 * The recorder of the session replay masks attributes in its first snapshot of a page, but not those of elements that are
 * added later. Their titles and labels hold the names of threads and meetings, and e-mail addresses.
 */
export const maskAddedElements = (): Plugin => ({
  name: "orvo-masked-replay",
  transform: {
    filter: { id: `**/node_modules/${RECORDER}` },
    handler: (code) => {
      if (!OPTIONS_OF_ADDED.test(code)) throw new Error(`${RECORDER} has changed. Update scripts/masked-replay.ts.`)
      return { code: code.replace(OPTIONS_OF_ADDED, "$& maskAttributeFn: this.maskAttributeFn,"), map: null }
    },
  },
})
