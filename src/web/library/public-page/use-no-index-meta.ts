import { useLayoutEffect } from "react"

const PRIVATE_PAGE_META = { robots: "noindex", referrer: "no-referrer" }

/** The page's URL is its only secret, so neither a search engine nor a linked site may learn it. */
export const useNoIndexMeta = (): void =>
  useLayoutEffect(() => {
    const metas = Object.entries(PRIVATE_PAGE_META).map(([name, content]) =>
      Object.assign(document.createElement("meta"), { name, content }),
    )
    document.head.append(...metas)
    return () => metas.forEach((meta) => meta.remove())
  }, [])
