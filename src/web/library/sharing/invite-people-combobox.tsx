/* oxlint-disable jsx-a11y/prefer-tag-over-role, jsx-a11y/interactive-supports-focus, jsx-a11y/click-events-have-key-events -- a combobox: the focus and the keys stay in its field */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react"
import { AttachmentChip } from "#design-system/content/attachment-chip.tsx"
import { Button } from "#design-system/controls/button.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { MENU_PANEL_CLASSES, MENU_ROW_CLASSES } from "#design-system/menus/menu-classes.ts"
import { cn } from "#design-system/styles/cn.ts"
import type { RosterMember } from "#web/api/library/entry-access.ts"
import { isComposingKey } from "#web/base/is-composing-key.ts"

/**
 * The text, the matches and the picks belong to the parent, which hands them down again after a
 * change; the combobox itself keeps the focus, the dismissal and the highlighted row.
 */
export interface InvitePeopleComboboxProps {
  readonly query: string
  readonly onQueryChange: (query: string) => void
  readonly matches: ReadonlyArray<RosterMember>
  readonly picks: ReadonlyArray<RosterMember>
  readonly onPicksChange: (picks: ReadonlyArray<RosterMember>) => void
  readonly onInvite: () => void
  /** Those who have access already. */
  readonly excluded: ReadonlySet<string>
  readonly pending: boolean
}

/** The dialog receives Escape before the field, and must ignore it while the list is open. */
export const isKeyForOpenList = ({ target }: Event): boolean =>
  target instanceof Element && target.matches("[role=combobox][aria-expanded=true]")

export const InvitePeopleCombobox = (props: InvitePeopleComboboxProps) => {
  const { excluded, matches, onInvite, onPicksChange, onQueryChange, pending, picks, query } = props
  const listId = useId()
  const anchorRef = useRef<HTMLDivElement>(null)
  const fieldRef = useRef<HTMLInputElement>(null)
  // The list closes on blur, so its panel cancels mouse-down to keep a click on an option from
  // taking the focus before `onClick` runs.
  const [focused, setFocused] = useState(false)
  // Set by Escape or a press outside, and cleared only by a change of the field's text, so
  // focusing the field again doesn't reopen a dismissed list.
  const [dismissed, setDismissed] = useState(false)
  // Can point past the end once the matches shrink, so the code below reads `activeIndex` instead.
  const [rememberedIndex, setActiveIndex] = useState(0)

  const shown = matches.filter(({ userId }) => !excluded.has(userId) && !picks.some((pick) => pick.userId === userId))
  const isOpen = focused && !dismissed && shown.length > 0
  // With index 4 remembered and 3 rows shown this gives 2. With no rows it gives -1, which goes
  // unused because the list is closed then.
  const activeIndex = Math.min(rememberedIndex, shown.length - 1)
  // Rows are found by id, both by `aria-activedescendant` and by the scrolling in `moveBy`, since
  // the focus itself stays in the field.
  const optionId = (index: number) => `${listId}-${index}`

  useEffect(() => {
    if (!isOpen) return
    // The anchor holds both the field and the list, so a press on either leaves the list open.
    const dismiss = ({ target }: Event) => anchorRef.current?.contains(target as Node) || setDismissed(true)
    document.addEventListener("pointerdown", dismiss)
    return () => document.removeEventListener("pointerdown", dismiss)
  }, [isOpen])

  // "Invite" stays disabled once it has succeeded, so the focus goes on to the field.
  const isInviting = useRef(false)
  // `pending` may also rise for other changes, such as a revoke, so the ref marks the ones begun
  // by "Invite". The focus waits for `pending` to fall because a disabled field can't take it.
  useEffect(() => {
    if (pending || !isInviting.current) return
    isInviting.current = false
    fieldRef.current?.focus()
  }, [pending])

  // Adding and removing both end in the field; a removed chip would otherwise take the focus with
  // it.
  const changePicks = (next: ReadonlyArray<RosterMember>) => {
    onPicksChange(next)
    fieldRef.current?.focus()
  }

  // The person drops out of `shown` once the parent passes the new picks back.
  const pick = (person: RosterMember) => {
    changePicks([...picks, person])
    onQueryChange("")
    setActiveIndex(0)
  }

  // Wraps at both ends: from row 0 of 3, a step of -1 gives (0 - 1 + 3) % 3 = 2. Adding the length
  // keeps the remainder from going negative, and the caller makes sure that there is at least one
  // row.
  const moveBy = (step: number) => {
    const index = (activeIndex + step + shown.length) % shown.length
    setActiveIndex(index)
    document.getElementById(optionId(index))?.scrollIntoView({ block: "nearest" })
  }

  const onKeyDown = (event: KeyboardEvent) => {
    // Keys that belong to an input method's composition must not pick or move, and with the list
    // closed Enter and Escape are left to others.
    if (!isOpen || isComposingKey(event.nativeEvent)) return
    if (event.key === "ArrowDown") moveBy(1)
    else if (event.key === "ArrowUp") moveBy(-1)
    else if (event.key === "Enter") pick(shown[activeIndex]!)
    else if (event.key === "Escape") setDismissed(true)
    else return
    // Reached only for the four keys handled above, so ordinary typing goes through while the
    // arrows don't move the caret.
    event.preventDefault()
  }

  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-2">
        <div ref={anchorRef} className="relative min-w-0 flex-1">
          <TextField
            ref={fieldRef}
            label="Add people"
            hideLabel
            placeholder="Add people"
            autoComplete="off"
            role="combobox"
            aria-autocomplete="list"
            aria-expanded={isOpen}
            aria-controls={isOpen ? listId : undefined}
            aria-activedescendant={isOpen ? optionId(activeIndex) : undefined}
            disabled={pending}
            value={query}
            onChange={({ target }) => {
              onQueryChange(target.value)
              setDismissed(false)
              setActiveIndex(0)
            }}
            onFocus={() => setFocused(true)}
            onBlur={() => setFocused(false)}
            onKeyDown={onKeyDown}
          />
          {isOpen && (
            <div
              id={listId}
              role="listbox"
              aria-label="Teammates"
              tabIndex={-1}
              className={cn(MENU_PANEL_CLASSES, "absolute inset-x-0 top-full z-10 mt-1 max-h-40 overflow-y-auto")}
              onMouseDown={(event) => event.preventDefault()}
            >
              {shown.map((person, index) => (
                <div
                  key={person.userId}
                  id={optionId(index)}
                  role="option"
                  aria-selected={index === activeIndex}
                  className={cn(MENU_ROW_CLASSES, "aria-selected:bg-menu-highlight")}
                  onPointerMove={() => setActiveIndex(index)}
                  onClick={() => pick(person)}
                >
                  <span className="max-w-3/5 shrink-0 truncate">{person.name}</span>{" "}
                  <span className="truncate text-muted-foreground">{person.email}</span>
                </div>
              ))}
            </div>
          )}
        </div>
        <Button
          type="button"
          variant={picks.length > 0 ? "default" : "outline"}
          className="w-22"
          disabled={picks.length === 0 || pending}
          onClick={() => {
            // Set before `onInvite`, so the mark is in place when `pending` rises.
            isInviting.current = true
            onInvite()
          }}
        >
          Invite
        </Button>
      </div>
      {picks.length > 0 && (
        <ul aria-label="People to invite" className="flex flex-wrap gap-1.5">
          {picks.map((person) => (
            <li key={person.userId} className="flex max-w-full">
              <AttachmentChip
                label={person.name}
                disabled={pending}
                onRemove={() => changePicks(picks.filter((other) => other !== person))}
              />
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
