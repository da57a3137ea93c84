import { Skeleton } from "#design-system/status/skeleton.tsx"
import type { ThreadStart } from "#web/conversation/new-thread/use-start-thread.ts"

/** One bar for each line that the greeting may take. */
export const HeadingPlaceholder = ({ lines = 1 }: { readonly lines?: 1 | 2 }) => (
  <div aria-hidden className="flex flex-col gap-2 py-1">
    <Skeleton className="h-7 w-3/5" />
    {lines === 2 && <Skeleton className="h-7 w-2/5" />}
  </div>
)

interface Props {
  readonly start: Pick<ThreadStart, "firstName" | "isNameSettled">
  readonly greet: (firstName: string) => string
}

/** It waits for the user's name, or would begin with the one in the e-mail address. */
export const Greeting = ({ start: { firstName, isNameSettled }, greet }: Props) =>
  isNameSettled ? (
    <h1 className="animate-fade-rise type-greeting text-balance wrap-anywhere [--rise:12px] [animation-duration:350ms]">
      {greet(firstName)}
    </h1>
  ) : (
    <HeadingPlaceholder />
  )
