import { Link } from "@tanstack/react-router"
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Input } from "#design-system/fields/input.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { DropdownMenuItem } from "#design-system/menus/dropdown-menu.tsx"
import type { ConnectorDocument, ConnectorRef } from "#web/api/context/connector-document.ts"
import { isComposingKey } from "#web/base/is-composing-key.ts"
import { useDebouncedValue } from "#web/base/use-debounced-value.ts"
import { RowTime } from "../lists/action-row.tsx"
import { type PickerScope, useConnectorDocuments } from "./use-connector-documents.ts"

const SEARCH_DEBOUNCE_MS = 300
const EDITING_KEYS = new Set(["Backspace", "Delete", "ArrowLeft", "ArrowRight", "Home", "End"])

const Note = ({ children }: { readonly children: string }) => (
  <output className="block px-2 py-1.5 type-menu text-pretty text-muted-foreground">{children}</output>
)

const Choices = ({ label, children }: { readonly label?: string; readonly children: ReactNode }) => (
  <div role="menu" aria-label={label} className="max-h-64 overflow-y-auto">
    {children}
  </div>
)

interface PickerProps extends ConnectorRef {
  readonly scope: PickerScope
  readonly onSelect: (document: ConnectorDocument) => void
}

const Documents = (props: PickerProps & { readonly search: string; readonly onRetry: () => void }) => {
  const { displayName, onRetry, onSelect, provider, scope, search } = props
  const { documents, failure, isLoading, retry } = useConnectorDocuments(provider, scope, search)
  if (isLoading) return <Note>Loading…</Note>
  if (failure === "reauth") {
    return (
      <>
        <Note>{`${displayName} needs to be reconnected.`}</Note>
        <Choices>
          <DropdownMenuItem asChild>
            <Link to="/settings" search={{ tab: "connectors" }}>
              <Icon icon="ph:plugs" />
              Reconnect {displayName}
            </Link>
          </DropdownMenuItem>
        </Choices>
      </>
    )
  }
  if (failure) {
    const retryInPlace = (event: Event) => {
      event.preventDefault()
      onRetry()
      retry()
    }
    return (
      <>
        <Note>{`Couldn't load documents from ${displayName}.`}</Note>
        <Choices>
          <DropdownMenuItem onSelect={retryInPlace}>
            <Icon icon="ph:arrow-clockwise" />
            Try again
          </DropdownMenuItem>
        </Choices>
      </>
    )
  }
  if (documents.length === 0) return <Note>No documents</Note>
  return (
    <Choices label="Documents">
      {documents.map((document) => (
        <DropdownMenuItem key={`${document.provider}:${document.externalId}`} onSelect={() => onSelect(document)}>
          <TruncatedText text={document.title} className="flex-1" />
          {document.modifiedAt && <RowTime time={document.modifiedAt} />}
        </DropdownMenuItem>
      ))}
    </Choices>
  )
}

/** The content of a submenu: a search field over a connector's documents. */
export const ConnectorDocumentPicker = (props: PickerProps) => {
  const [text, setText] = useState("")
  const search = useDebouncedValue(text, SEARCH_DEBOUNCE_MS)
  const fieldRef = useRef<HTMLInputElement>(null)
  const focusField = () => fieldRef.current?.focus({ preventScroll: true })
  useEffect(focusField, [])

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { currentTarget, key, target } = event
    const firstItem = currentTarget.querySelector<HTMLElement>("[role=menuitem]")
    if (target === fieldRef.current) {
      // Keeps the menu from handling these keys as type-ahead and navigation.
      if (key.length === 1 || EDITING_KEYS.has(key)) event.stopPropagation()
      else if (key === "ArrowDown" && !isComposingKey(event.nativeEvent)) firstItem?.focus()
    } else if (
      (key.length === 1 && key !== " ") ||
      key === "Backspace" ||
      (key === "ArrowUp" && target === firstItem)
    ) {
      // The pointer focuses the row below it. Typing returns to the search field.
      event.stopPropagation()
      focusField()
    }
  }

  return (
    <div role="presentation" className="flex flex-col gap-1" onKeyDown={onKeyDown}>
      <Input
        ref={fieldRef}
        aria-label={`Search ${props.displayName}`}
        placeholder={`Search ${props.displayName}...`}
        autoComplete="off"
        leading={<Icon icon="ph:magnifying-glass" className="text-muted-foreground" />}
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
      <Documents {...props} search={search} onRetry={focusField} />
    </div>
  )
}
