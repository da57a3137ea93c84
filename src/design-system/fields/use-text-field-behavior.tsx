import { type ChangeEvent, type ComponentProps, useEffect, useRef, useState } from "react"
import { Button } from "../controls/button.tsx"
import { bindEscapeToClear, clearInputValue } from "./clear-input.ts"
import { Icon } from "../icons/icon.tsx"
import { useMergedRef } from "../hooks/use-merged-ref.ts"

interface TextFieldBehaviorOptions extends Pick<
  ComponentProps<"input">,
  "ref" | "value" | "defaultValue" | "onChange"
> {
  readonly isSearch: boolean
  readonly isEditable: boolean
}

/** What makes an `Input` a search field: its icon, its clear button and Escape. Works controlled and uncontrolled. */
export const useTextFieldBehavior = ({
  isSearch,
  isEditable,
  ref,
  value,
  defaultValue,
  onChange,
}: TextFieldBehaviorOptions) => {
  const inputRef = useRef<HTMLInputElement>(null)
  const setInputRef = useMergedRef(inputRef, ref)
  const [ownText, setOwnText] = useState(defaultValue ?? "")

  useEffect(() => (isSearch ? bindEscapeToClear(inputRef, window) : undefined), [isSearch])

  const handleChange = (event: ChangeEvent<HTMLInputElement>) => {
    if (value === undefined) setOwnText(event.target.value)
    onChange?.(event)
  }

  const canClear = isSearch && isEditable && String(value ?? ownText) !== ""
  return {
    setInputRef,
    handleChange,
    leading: isSearch ? <Icon icon="ph:magnifying-glass" className="text-muted-foreground" /> : null,
    trailing: canClear ? (
      <Button
        type="button"
        variant="ghost"
        size="icon-sm"
        aria-label="Clear search"
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => inputRef.current && clearInputValue(inputRef.current)}
      >
        <Icon icon="ph:x" />
      </Button>
    ) : null,
  }
}
