import { readFileSync } from "node:fs"
import { dirname, join } from "node:path"

const readPackage = (): { readonly name: string; readonly productName?: string; readonly version: string } => {
  for (let folder = dirname(process.argv[1] ?? "."); ; folder = dirname(folder)) {
    try {
      return JSON.parse(readFileSync(join(folder, "package.json"), "utf8"))
    } catch (error) {
      if (folder === dirname(folder))
        throw new Error("The main program has no package.json in its folder or above it.", { cause: error })
    }
  }
}

/** The package.json of the main program. */
export const appPackage = readPackage()
