/** Compiled into each build: the overlay page has no other source. Code that runs without a build doesn't have it. */
declare const __PRODUCT_NAME__: string | undefined

/** Where a name can come from: the main process's environment, or the configuration that a page was served with. */
export interface ProductNameSources {
  readonly process?: { readonly env?: Readonly<Record<string, string | undefined>> }
  readonly _appEnv?: Readonly<Record<string, string | undefined>> | undefined
}

export const resolveProductName = (sources = globalThis as ProductNameSources): string =>
  sources.process?.env?.["PRODUCT_NAME"] ||
  sources._appEnv?.["PRODUCT_NAME"] ||
  (typeof __PRODUCT_NAME__ === "string" && __PRODUCT_NAME__) ||
  "Orvo"

/** For texts that are built at run time. The fixed texts of the contract say "Orvo" themselves. */
export const PRODUCT_NAME = resolveProductName()
