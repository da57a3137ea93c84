/* oxlint-disable jsx-a11y/prefer-tag-over-role, jsx-a11y/interactive-supports-focus, jsx-a11y/click-events-have-key-events -- The focus stays in the textarea, which names the active option. */
import { useLayoutEffect, useRef } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { MENU_PANEL_CLASSES, MENU_ROW_CLASSES } from "#design-system/menus/menu-classes.ts"
import { cn } from "#design-system/styles/cn.ts"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import { SETUP_NEEDED, skillSlug } from "./skill-choice.ts"
import { skillOptionId } from "./use-slash-skill-picker.ts"

const MIN_HEIGHT_PX = 64
const MAX_HEIGHT_PX = 256

/** How far the list can grow upwards before an ancestor cuts it off. */
const roomAbove = (list: HTMLElement): number => {
  let top = 0
  for (let ancestor = list.parentElement; ancestor; ancestor = ancestor.parentElement) {
    const clips = /auto|scroll|hidden|clip/.test(getComputedStyle(ancestor).overflowY)
    if (clips) top = Math.max(top, ancestor.getBoundingClientRect().top)
  }
  return list.getBoundingClientRect().bottom - top
}

const limitHeight = (list: HTMLElement | null): void => {
  if (list) list.style.maxHeight = `${Math.min(MAX_HEIGHT_PX, Math.max(MIN_HEIGHT_PX, roomAbove(list)))}px`
}

interface Props {
  readonly skills: ReadonlyArray<InvocableSkill>
  readonly activeIndex: number
  readonly onSelect: (skill: InvocableSkill) => void
  readonly onHover: (index: number) => void
  readonly listboxId: string
}

export const SkillPickerList = ({ skills, activeIndex, onSelect, onHover, listboxId }: Props) => {
  const listbox = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    listbox.current?.children[activeIndex]?.scrollIntoView({ block: "nearest" })
  }, [activeIndex])

  return (
    <div
      ref={limitHeight}
      className={cn(MENU_PANEL_CLASSES, "absolute inset-x-0 bottom-full z-dropdown mb-2 flex animate-fade-in flex-col")}
    >
      <div aria-hidden className="px-2 py-1.5 type-micro text-muted-foreground">
        Skills
      </div>
      <div
        ref={listbox}
        id={listboxId}
        role="listbox"
        aria-label="Skills"
        // Browsers put a scroller into the tab order, and a press on its scrollbar would take the focus.
        tabIndex={-1}
        onMouseDown={(event) => event.preventDefault()}
        className="overflow-y-auto"
      >
        {skills.map((skill, index) => (
          <div
            key={`${skill.kind}:${skill.id}`}
            id={skillOptionId(listboxId, index, skill)}
            role="option"
            aria-selected={index === activeIndex}
            onPointerDown={(event) => {
              // A finger may be about to scroll, and its click would land on whatever the closed list uncovers.
              if (event.pointerType === "touch") return
              event.preventDefault()
              onSelect(skill)
            }}
            onClick={() => onSelect(skill)}
            onPointerEnter={() => onHover(index)}
            className={cn(MENU_ROW_CLASSES, "h-8 gap-3 leading-5 aria-selected:bg-menu-highlight")}
          >
            <span className="truncate">/{skillSlug(skill)}</span>
            {!skill.ready && <span className="type-micro text-muted-foreground">{SETUP_NEEDED}</span>}
            {index === activeIndex && (
              <TruncatedText text={skill.description} className="flex-1 type-helper text-muted-foreground" />
            )}
          </div>
        ))}
      </div>
    </div>
  )
}
