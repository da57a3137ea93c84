import { useNavigate } from "@tanstack/react-router"
import { useCallback } from "react"
import { entryRefText } from "#web/api/library/entry-ref.ts"
import { logRejection } from "#web/base/log-rejection.ts"

export const useOpenRunArtifact = () => {
  const navigate = useNavigate()
  return useCallback(
    (id: string, type: "agenda" | "artifact" = "artifact"): void =>
      logRejection(
        navigate({ to: "/artifacts/$entryRef", params: { entryRef: entryRefText({ type, id }) } }),
        "Open run artifact",
      ),
    [navigate],
  )
}
