import { useEffect, useLayoutEffect, useRef, useState } from "react"
import type { RawMediaPlatform } from "#contract/capture/raw-media.ts"
import { useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import { useOsPermissions } from "#web/desktop/permissions/use-os-permissions.ts"
import { useCaptureState } from "#web/desktop/recording/use-capture-state.ts"
import { followRawMediaSetup, UNKNOWN_SETUP } from "./follow-raw-media-setup.ts"
import { speakerAccuracyRowModel } from "./speaker-accuracy-row-model.ts"

/** A finished setup takes its row's button away. The row then takes the focus, and is read out with its new state. */
const makeRowFocus = () => {
  const elements = new Map<RawMediaPlatform, HTMLElement | null>()
  const setterOf = (platform: RawMediaPlatform) => (element: HTMLElement | null) => void elements.set(platform, element)
  const setters = { zoom: setterOf("zoom"), teams: setterOf("teams"), meet: setterOf("meet") }
  let focusedRow: HTMLElement | null = null
  return {
    registerRow: (platform: RawMediaPlatform) => setters[platform],
    remember: (platform: RawMediaPlatform): void => {
      const row = elements.get(platform)
      if (row?.contains(document.activeElement)) focusedRow = row
    },
    restore: (): void => {
      if (!focusedRow?.querySelector("button")) focusedRow?.focus()
      focusedRow = null
    },
  }
}

/** The one-time setup that gives the recorder each participant's own audio. Only macOS has it. */
export const useRawMediaSetup = () => {
  const bridge = useDesktopBridge()
  const isSupported = useOsPermissions(bridge).platform === "darwin"
  const { captureStateKnown, recording } = useCaptureState()
  const [{ rows, ...shared }, setState] = useState(UNKNOWN_SETUP)
  const [focus] = useState(makeRowFocus)
  const setup = useRef<ReturnType<typeof followRawMediaSetup>>(null)

  useEffect(() => {
    if (!isSupported) return
    setup.current = followRawMediaSetup(bridge, { onChange: setState, onStatusPush: focus.remember })
    return setup.current.stop
  }, [bridge, focus, isSupported])
  // oxlint-disable-next-line react/exhaustive-effect-dependencies -- a refusal was given for the recording as it was then
  useEffect(() => setup.current?.clearRefusals(), [captureStateKnown, recording.active])
  useLayoutEffect(() => focus.restore())

  const context = { ...shared, captureStateKnown, recordingActive: recording.active }
  return {
    isSupported,
    rows: rows.map((row) => speakerAccuracyRowModel(row, context)),
    requestSetup: (platform: RawMediaPlatform) => setup.current?.requestSetup(platform),
    registerRow: focus.registerRow,
  }
}
