/** Where a name can come from: the main process's environment, or the configuration that a page was served with. */
export interface ProductNameSources {
  readonly process?: { readonly env?: Readonly<Record<string, string | undefined>> }
  readonly _appEnv?: Readonly<Record<string, string | undefined>> | undefined
}

export const resolveProductName = (sources = globalThis as ProductNameSources): string =>
  sources.process?.env?.["PRODUCT_NAME"] || sources._appEnv?.["PRODUCT_NAME"] || "Orvo"

/** For texts that are built at run time. The fixed texts of the contract say "Orvo" themselves. */
export const PRODUCT_NAME = resolveProductName()
