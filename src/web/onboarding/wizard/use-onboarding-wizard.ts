/*
 * Runs the onboarding wizard: which step is shown, what is stored, which request is under way and
 * where the user ends up. A press on Continue goes through whenIdle to the current step's handler,
 * which sends any request with attempt and moves on only when that succeeded; the last step saves
 * the website, completes the onboarding and finishes. Values that callbacks need after a wait live
 * in refs, because a callback still sees the state of the render it came from.
 */
import { RegistryContext } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { use, useEffect, useLayoutEffect, useRef, useState } from "react"
import { currentUserAtom } from "#web/account/current-user.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import type { PainPoint } from "#web/api/onboarding/onboarding.ts"
import { normalizeWebsiteUrl } from "#web/api/research/website-url.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { calendarOAuthReturnNoted } from "#web/connectors/calendar/calendar-oauth-return.ts"
import { blockingOutlookGuidance } from "#web/connectors/calendar/outlook/outlook-guidance.ts"
import { useCalendarIntegration } from "#web/connectors/calendar/use-calendar-integration.ts"
import { trackTeamDiscoverySkipped, useDiscoveredTeams } from "#web/team/discovery/use-discovered-teams.ts"
import { LAST_STAGE } from "../stage-demo/demo-playback.ts"
import { calendarOAuthOutcome } from "./calendar-outcome.ts"
import { capturePainPoints, completeOnboarding, kickoffWebsiteResearch } from "./onboarding-actions.ts"
import { onboardingLanding } from "./onboarding-landing.ts"
import { WIZARD_STEPS, type WizardState, wizardStateStore, type WizardStep } from "./wizard-state-store.ts"

type Task = "pain-points" | "website" | "completion"

const FRESH: WizardState = { step: "pain-points", painPoints: [], websiteSavedHost: null, setupUrlInput: null }

/** The wizard's progress, saved to session storage at each change. */
const useWizardProgress = () => {
  // Kept from the first render. Later saves must not change it, or reaching the setup step by
  // pressing Continue would look like a return from OAuth.
  const [stored] = useState(wizardStateStore.read)
  const [progress, setProgress] = useState(stored ?? FRESH)
  // A request's callback holds the values of an old render: the user may have gone back or typed since.
  const latest = useRef(progress)

  const save = (changes: Partial<WizardState> = {}) => {
    // The ref changes before the state, so two saves before the next render build on each other.
    latest.current = { ...latest.current, ...changes }
    setProgress(latest.current)
    // Only the stored copy is trimmed, and blank text becomes null; the state keeps what was
    // typed, or the field would swallow a space while the user types.
    const setupUrlInput = latest.current.setupUrlInput?.trim() || null
    wizardStateStore.write({ ...latest.current, setupUrlInput })
  }
  return { progress, latest, save, isOAuthReturn: stored?.step === "setup" }
}

const useStepAnalytics = (step: WizardStep): void => {
  // Remembers the steps already reported, so going back and forth reports a step once per mount.
  const viewed = useRef(new Set<WizardStep>())
  useEffect(() => {
    if (viewed.current.has(step)) return
    viewed.current.add(step)
    getAnalytics().trackEvent("onboarding.step.viewed", { step })
  }, [step])
}

export const useOnboardingWizard = () => {
  const registry = use(RegistryContext)
  const navigate = useNavigate()
  const { isOAuthReturn, latest, progress, save } = useWizardProgress()
  const { step } = progress
  useStepAnalytics(step)

  const calendar = useCalendarIntegration()
  const oauthOutcome = calendarOAuthOutcome(isOAuthReturn, calendarOAuthReturnNoted(registry), calendar)
  const hasConnected = oauthOutcome === "success"
  useEffect(() => {
    if (hasConnected) getAnalytics().trackEvent("onboarding.calendar.connected")
  }, [hasConnected])

  const discovery = useDiscoveredTeams()
  const context = useRef({ calendar, discovery })
  // Without a dependency list this runs after each commit, so complete and finish read the
  // calendar and teams as they are after the request rather than when it began.
  useLayoutEffect(() => {
    context.current = { calendar, discovery }
  })

  const [selection, setSelection] = useState<ReadonlyArray<PainPoint>>([])
  const [failed, setFailed] = useState<Task | null>(null)
  const [isUrlInvalid, setUrlInvalid] = useState(false)
  const lastStage = useRef(0)
  const hasFinished = useRef(false)

  const [running, setRunning] = useState<Task | null>(null)
  // A ref, because a second press can come before the render that disables the buttons.
  const isBusy = useRef(false)
  /** Resolves to the answer, or to null after a failure. */
  const attempt = async <A>(task: Task, send: () => Promise<A>): Promise<{ readonly value: A } | null> => {
    setRunning(task)
    setFailed(null)
    const result = await runWrite(registry, send)
    if (!result.ok && !result.isAbandoned) setFailed(task)
    // The wrapper tells success from failure even when the answer is undefined, as it is after
    // saving pain points.
    return result.ok ? { value: result.value } : null
  }
  /** One thing at a time: a press in the meantime does nothing. */
  const whenIdle = async (run: () => Promise<unknown>): Promise<void> => {
    if (isBusy.current || hasFinished.current) return
    isBusy.current = true
    await run()
    isBusy.current = false
    // After a finish, running stays set, which keeps Continue and Skip disabled while the app
    // navigates away.
    if (!hasFinished.current) setRunning(null)
  }

  const moveTo = (index: number, changes: Partial<WizardState> = {}) => {
    if (index === 0) setSelection([])
    setFailed(null)
    save({ ...changes, step: WIZARD_STEPS[index]! })
  }

  const finish = (threadId: string | null) => {
    hasFinished.current = true
    // Cleared before leaving, so that a later visit doesn't resume a finished wizard.
    wizardStateStore.clear()
    registry.refresh(currentUserAtom)
    const { skipReason, teams } = context.current.discovery
    if (teams.length === 0 && skipReason) trackTeamDiscoverySkipped(skipReason)
    logRejection(navigate(onboardingLanding(teams.length > 0, threadId)))
  }

  const complete = async (skippedSetup: boolean) => {
    const completion = await attempt("completion", completeOnboarding)
    if (!completion) return
    const { isConnected, outlookGuidance } = context.current.calendar
    const setup = {
      calendarConnected: isConnected,
      calendarBlocked: blockingOutlookGuidance(outlookGuidance, isConnected) !== null,
      urlSaved: latest.current.websiteSavedHost !== null,
    }
    if (skippedSetup) getAnalytics().trackEvent("onboarding.setup.skipped", setup)
    getAnalytics().trackEvent("onboarding.completed", {
      painPointCount: latest.current.painPoints.length,
      ...setup,
      skippedWorkflowStages: lastStage.current < LAST_STAGE,
      skippedSetup,
    })
    finish(completion.value.gettingStartedThreadId)
  }

  const savePainPoints = async () => {
    const painPoints = selection
    // An empty selection is a valid answer: it skips the request and goes straight on.
    if (painPoints.length === 0 || (await attempt("pain-points", () => capturePainPoints(painPoints)))) {
      moveTo(1, { painPoints })
    }
  }

  /** Resolves to false when the website is invalid or couldn't be saved. An empty field is fine. */
  const saveWebsite = async (): Promise<boolean> => {
    const text = latest.current.setupUrlInput?.trim() ?? ""
    if (text === "") return true
    const { host, url, valid } = normalizeWebsiteUrl(text)
    setUrlInvalid(!valid)
    if (!valid || !(await attempt("website", () => kickoffWebsiteResearch(url)))) return false
    getAnalytics().trackEvent("onboarding.website.saved", { urlHost: host })
    // Saved before the completion is tried, so a retry that skips the step still reports urlSaved
    // as true.
    save({ websiteSavedHost: host })
    return true
  }

  const continueFrom: Readonly<Record<WizardStep, () => Promise<unknown>>> = {
    "pain-points": savePainPoints,
    "workflow-stages": async () => moveTo(2),
    // A website that is invalid or couldn't be saved stops here, and the onboarding isn't
    // completed.
    setup: async () => (await saveWebsite()) && complete(false),
  }

  return {
    step,
    stepIndex: WIZARD_STEPS.indexOf(step),
    running,
    failed,
    calendar,
    oauthOutcome,
    selection,
    setSelection,
    website: progress.setupUrlInput ?? "",
    isUrlInvalid,
    // Typing takes the validation error away at once; the next Continue judges the text again.
    changeWebsite: (setupUrlInput: string) => {
      setUrlInvalid(false)
      save({ setupUrlInput })
    },
    onStageChange: (index: number) => void (lastStage.current = index),
    beforeConnect: () => {
      getAnalytics().trackEvent("onboarding.calendar.connect.clicked")
      save()
    },
    // Only valid past the first step, where the Back button is shown: from index 0 this would ask
    // for step -1.
    goBack: () => moveTo(WIZARD_STEPS.indexOf(step) - 1),
    goOn: () => whenIdle(continueFrom[step]),
    // Leaves out the website, even when one is typed.
    skip: () => whenIdle(() => complete(true)),
  }
}
