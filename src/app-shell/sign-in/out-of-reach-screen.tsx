import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { StatusPage } from "#web/account/status-page.tsx"
import { useLaterUserReads } from "./use-later-user-reads.ts"

/** For somebody who may well be signed in, which can't be told without a connection. */
export const OutOfReachScreen = () => {
  useLaterUserReads()
  return (
    <main className="grid min-h-dvh place-items-center">
      <StatusPage
        heading={`${PRODUCT_NAME} can't be reached`}
        body="Check your connection. This page goes on as soon as there is one."
        quietBody
      />
    </main>
  )
}
