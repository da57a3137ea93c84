import { useNavigate } from "@tanstack/react-router"
import { useEffect, useState } from "react"
import { logRejection } from "#web/base/log-rejection.ts"

/** Whether the page was opened with the welcome marker, which leaves the URL so that a reload is no second welcome. */
export const useWelcomeParam = (isMarked: boolean): boolean => {
  const [wasMarked] = useState(isMarked)
  const navigate = useNavigate()
  useEffect(() => {
    if (isMarked) logRejection(navigate({ to: "/home", search: {}, state: true, replace: true }))
  }, [isMarked, navigate])
  return wasMarked
}
