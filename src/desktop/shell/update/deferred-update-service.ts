import { Effect } from "effect"
import type { RunFork } from "../../common/run-fork.ts"
import type { UpdateService } from "../../platform/update-service.ts"
import { resolveAutoUpdater } from "./resolve-auto-updater.ts"

/** The import blocks the main process, which a newly loaded page needs for its session and its data. */
export const UPDATER_LOAD_DELAY_MS = 2000
/** A release whose page never finishes loading must still be able to update itself. */
const MAX_WINDOW_WAIT_MS = 30_000

interface Dependencies {
  readonly load: () => Promise<UpdateService>
  readonly firstWindowLoaded: Effect.Effect<void>
  readonly runFork: RunFork
}

/**
 * An update service that can be used immediately, although its library, a third of the main process's code, is imported
 * only after the first window has loaded. Until then, calls are queued. If the import fails, so does every check.
 */
export const deferUpdateService = ({ firstWindowLoaded, load, runFork }: Dependencies): UpdateService => {
  const { promise: loaded, resolve } = Promise.withResolvers<UpdateService | undefined>()
  runFork(
    firstWindowLoaded.pipe(
      Effect.timeoutOption(MAX_WINDOW_WAIT_MS),
      Effect.andThen(Effect.sleep(UPDATER_LOAD_DELAY_MS)),
      Effect.andThen(resolveAutoUpdater(load)),
      Effect.map(resolve),
    ),
  )
  const required = async (): Promise<UpdateService> => {
    const service = await loaded
    if (!service) throw new Error("The update service could not be loaded")
    return service
  }
  return {
    configure: (settings) => void loaded.then((service) => service?.configure(settings)),
    onDownloaded: (listener) => void loaded.then((service) => service?.onDownloaded(listener)),
    onError: (listener) => void loaded.then((service) => service?.onError(listener)),
    checkForUpdates: async () => (await required()).checkForUpdates(),
    downloadUpdate: async () => (await required()).downloadUpdate(),
    quitAndInstall: (onFailure) =>
      void required()
        .then((service) => service.quitAndInstall(onFailure))
        .catch(onFailure),
  }
}
