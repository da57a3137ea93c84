import { type ComponentProps, type MouseEvent, type ReactNode, useRef } from "react"
import { cn } from "../styles/cn.ts"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { useFocusAfterDisabled } from "../controls/use-focus-after-disabled.ts"
import { INPUT_BASE_CLASSES } from "../styles/shared-classes.ts"
import { useMergedRef } from "../hooks/use-merged-ref.ts"

const FRAME = [
  INPUT_BASE_CLASSES,
  "flex cursor-text items-center gap-2 transition-colors",
  "has-[input:focus]:border-ring has-[input:focus]:ring-1 has-[input:focus]:ring-ring",
  "has-[input:disabled]:cursor-not-allowed has-[input:disabled]:opacity-45",
  "has-[input[aria-invalid=true]]:border-destructive has-[input[aria-invalid=true]]:ring-destructive",
]

export interface InputProps extends ComponentProps<"input"> {
  readonly leading?: ReactNode
  readonly trailing?: ReactNode
}

/** `className` goes to the frame; the ref and every other attribute go to the input inside it. */
export const Input = ({ type = "text", leading, trailing, className, ref, ...props }: InputProps) => {
  const inputRef = useRef<HTMLInputElement>(null)
  const setInputRef = useMergedRef(inputRef, ref)
  useFocusAfterDisabled(props.disabled)

  const focusFromFrame = (event: MouseEvent) => {
    if (event.target instanceof Element && event.target.closest("input, [data-input-trailing]")) return
    event.preventDefault()
    inputRef.current?.focus()
  }

  return (
    <div
      role="presentation"
      className={cn(FRAME, hasDisplayContent(trailing) && "pr-1", className)}
      onMouseDown={focusFromFrame}
    >
      {hasDisplayContent(leading) && <span className="flex shrink-0 items-center">{leading}</span>}
      <input
        ref={setInputRef}
        type={type}
        className="w-full min-w-0 bg-transparent outline-hidden placeholder:text-muted-foreground disabled:cursor-not-allowed [&::-webkit-search-cancel-button]:hidden"
        {...props}
      />
      {hasDisplayContent(trailing) && (
        <span data-input-trailing className="flex shrink-0 items-center">
          {trailing}
        </span>
      )}
    </div>
  )
}
