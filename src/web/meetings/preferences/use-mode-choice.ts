import { RegistryContext } from "@effect/atom-react"
import { use, useRef, useState } from "react"
import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import {
  meetingModeChange,
  MODE_UPDATE_FAILED_TOAST,
  type ModeChoice,
  modeUpdatedToast,
  seriesSiblingNotice,
} from "./meeting-mode-change.ts"
import type { ModePlatform } from "./meeting-modes.ts"
import { makeOverrideLookups } from "./override-lookups.ts"
import { perMeetingOverridesQuery, usePerMeetingOverrides } from "./use-per-meeting-overrides.ts"

export interface ModeChoiceInput {
  readonly meeting: Pick<MeetingInfo, "id" | "seriesId" | "startTime" | "title">
  readonly platform: ModePlatform
  /** Null while it isn't known. */
  readonly defaultMode: PerMeetingMode | null
  /** When each listed meeting ends, by its id. */
  readonly upcomingOccurrenceEnds: ReadonlyMap<string, Date>
}

type OverrideLookups = ReturnType<typeof makeOverrideLookups>

interface HeldChoice extends ModeChoice {
  readonly notice: string
}

/** Saves the mode picked in the menu. If that would replace overrides of other occurrences, it asks first. */
export const useModeChoice = ({ defaultMode, meeting, platform, upcomingOccurrenceEnds }: ModeChoiceInput) => {
  const registry = use(RegistryContext)
  const overrides = usePerMeetingOverrides()
  const { showToast } = useGlobalToast()
  // Still there while its dialog fades.
  const [held, hold] = useState<HeldChoice | null>(null)
  const [isConfirming, setConfirming] = useState(false)

  const { id: meetingId, seriesId } = meeting
  const occurrenceOverride = overrides.getOverride(meetingId)
  const seriesOverride = seriesId === null ? null : overrides.getOverride(seriesId)

  /** The last choice made while another one is being saved. */
  const next = useRef<{ readonly choice: ModeChoice; readonly isConfirmed: boolean } | null>(null)
  const isSaving = useRef(false)
  const hasSaved = useRef(false)

  /** What a choice changes depends on what the one before it has left. Null if that can't be read. */
  const readStored = async (): Promise<OverrideLookups | null> => {
    if (!hasSaved.current) return overrides
    const { data, error } = await reloadQuery(registry, perMeetingOverridesQuery)
    return data && error === null ? makeOverrideLookups(data) : null
  }

  const choose = async (choice: ModeChoice, isConfirmed = false): Promise<void> => {
    next.current = { choice, isConfirmed }
    if (isSaving.current) return
    isSaving.current = true
    while (next.current) {
      const stored = await readStored()
      const latest = next.current
      next.current = null
      if (stored) await save(latest.choice, latest.isConfirmed, stored)
      else showToast(MODE_UPDATE_FAILED_TOAST)
    }
    isSaving.current = false
  }

  const save = async (choice: ModeChoice, isConfirmed: boolean, stored: OverrideLookups): Promise<void> => {
    if (defaultMode === null) return
    const occurrenceOverride = stored.getOverride(meetingId)
    const seriesOverride = seriesId === null ? null : stored.getOverride(seriesId)
    const siblings =
      seriesId === null
        ? []
        : stored.getSiblingOccurrenceOverrides(seriesId, meetingId, new Date(), upcomingOccurrenceEnds)
    const hasSiblingOccurrenceOverrides = siblings.length > 0
    const facts = { meetingId, seriesId, occurrenceOverride, seriesOverride, defaultMode, platform }
    const change = meetingModeChange({ ...facts, ...choice, hasSiblingOccurrenceOverrides })
    if (change.kind === "noop") return
    if (choice.scope === "series" && hasSiblingOccurrenceOverrides && !isConfirmed) {
      hold({ ...choice, notice: seriesSiblingNotice(siblings) })
      return setConfirming(true)
    }

    hasSaved.current = true
    const isSaved =
      change.kind === "clear"
        ? await overrides.clearOverride(change.overrideKey, change.scope)
        : (await overrides.setOverride(change.params)) === "saved"
    const update = {
      meetingTitle: meeting.title,
      scope: choice.scope,
      mode: choice.selected,
      actionKind: change.kind,
      sweptSomething: hasSiblingOccurrenceOverrides || occurrenceOverride !== null,
    }
    showToast(isSaved ? modeUpdatedToast(update) : MODE_UPDATE_FAILED_TOAST)
  }

  return {
    isKnown: defaultMode !== null && overrides.overridesReady,
    occurrenceOverride,
    seriesOverride,
    choose: (choice: ModeChoice) => void choose(choice),
    held,
    isConfirming,
    dropHeld: () => setConfirming(false),
    confirmHeld: () => {
      setConfirming(false)
      if (held) void choose(held, true)
    },
  }
}
