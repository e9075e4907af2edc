import { hostText, type LocalInstallProgress, spaceNeededFor } from "../../contract";
import { type CatalogueModel, GB, inCatalogue } from "./catalogue";
import { BrokenDownload, download } from "./download";
import type { Engine } from "./engine";
import { findHubFile } from "./hub";
import { findEngineProgram } from "./localModels";
import { type ModelFiles, partOf, sizeOf } from "./modelFiles";

interface InstallServices {
  dataDir: string;
  files: ModelFiles;
  engine: Engine;
  onProgress(progress: LocalInstallProgress): void;
}

const IDLE: LocalInstallProgress = { phase: "idle", files: [] };
const TELL_EVERY_MS = 200;
/** The download speed is calculated from this many reports, which cover the last few seconds. */
const SPEED_SAMPLES = 15;

/** Starts one model at a time, and downloads it first if it's missing. */
export function createInstalls({ dataDir, files, engine, onProgress }: InstallServices) {
  let progress = IDLE;
  let running: { modelId: string; abort: AbortController; done: Promise<LocalInstallProgress> } | undefined;

  function tell(next: LocalInstallProgress): LocalInstallProgress {
    progress = next;
    onProgress(progress);
    return progress;
  }

  async function fetchModel(model: CatalogueModel, signal: AbortSignal): Promise<void> {
    const { id: modelId, displayName: message, primaryFile: fileName } = model;
    // Clears the message about an earlier crash, which would seem to be about this model.
    if (engine.state().status === "crashed") await engine.stop();
    tell({ phase: "selecting", modelId, message, files: [{ fileName, state: "pending" }] });
    const file = await findHubFile(model, signal);
    const path = files.pathOf(model);
    const present = await sizeOf(partOf(path));
    const [needed, free] = [spaceNeededFor(file.bytes - present), await files.freeBytes()];
    if (needed > free) {
      const text = hostText("modelNeedsSpace", { model: message, needed: inGb(needed), free: inGb(free) });
      throw present ? new BrokenDownload(text) : new Error(text);
    }
    let samples: { at: number; bytes: number }[] = [];
    const report = (phase: "downloading" | "verifying", bytes: number) => {
      const at = performance.now();
      if (phase !== progress.phase) samples = [];
      const [first, last] = [samples[0], samples.at(-1)];
      if (last && at - last.at < TELL_EVERY_MS) return;
      samples = [...samples.slice(-SPEED_SAMPLES), { at, bytes }];
      tell({
        phase,
        modelId,
        message,
        fraction: bytes / file.bytes,
        receivedBytes: bytes,
        totalBytes: file.bytes,
        bytesPerSecond:
          first && bytes >= first.bytes ? (1000 * (bytes - first.bytes)) / (at - first.at) : null,
        files: [{ fileName, state: phase }],
      });
    };
    // Reports even if nothing arrives. Otherwise a stalled download would go on showing its last speed.
    let newest: Parameters<typeof report> | undefined;
    const again = setInterval(() => newest && report(...newest), TELL_EVERY_MS);
    const hear: typeof report = (...now) => {
      newest = now;
      report(...now);
    };
    await download({ file, path, signal, onProgress: hear }).finally(() => clearInterval(again));
  }

  async function bringUp(
    modelId: string,
    mayDownload: boolean,
    mayTakeEngine: () => boolean,
    signal: AbortSignal,
  ): Promise<LocalInstallProgress> {
    const ready: LocalInstallProgress = { phase: "ready", modelId, files: [] };
    if (engine.state().status === "ready" && engine.state().modelId === modelId) return ready;
    const program = findEngineProgram(dataDir);
    if (!program.isThere) throw new Error(hostText("engineMissing", { path: program.path }));
    const known = inCatalogue(modelId);
    if (known && mayDownload && !(await files.find(modelId))) {
      await fetchModel(known, signal);
      // Chats may have begun to work with another model meanwhile. Then the user has to start the downloaded one.
      if (!mayTakeEngine()) return IDLE;
    }
    const model = await files.find(modelId);
    // Without `mayDownload`, a window of Vantre starts a model that it takes for installed. If the model was removed
    // meanwhile, no error is needed: the window reads the list of models again, and says that this one is gone.
    if (!model && !mayDownload) return IDLE;
    if (!model) throw new Error(hostText("modelUninstalled", { model: known?.displayName ?? modelId }));
    signal.throwIfAborted();
    const fetched = progress.files.map(({ fileName }) => ({ fileName, state: "done" as const }));
    tell({ phase: "launching", modelId, message: model.displayName, files: fetched });
    const status = await engine.start(program.path, model);
    if (status === "crashed") throw new Error(hostText("engineNotStarted", { model: model.displayName }));
    return status === "ready" ? ready : IDLE;
  }

  /** Stops the running download or start, and clears the message of a failed one. Downloaded data is kept. */
  async function cancel(): Promise<void> {
    if (!running) return void tell(IDLE);
    const { abort, done } = running;
    abort.abort();
    if (progress.phase === "launching") await engine.stop();
    await done;
  }

  return {
    progress: () => progress,
    cancel,
    /**
     * During a download, chats may begin to use the model that is running now. So `mayTakeEngine` is asked
     * afterwards whether the new model may replace it.
     */
    install(
      modelId: string,
      mayDownload: boolean,
      mayTakeEngine = () => true,
    ): Promise<LocalInstallProgress> {
      if (running?.modelId === modelId) return running.done;
      if (running) throw new Error(hostText("modelInstallBusy"));
      const abort = new AbortController();
      const failed = (error: Error): LocalInstallProgress => ({
        phase: "failed",
        modelId,
        files: [],
        error: error.message,
        resumable: error instanceof BrokenDownload,
      });
      const done = bringUp(modelId, mayDownload, mayTakeEngine, abort.signal)
        .catch((error) => (abort.signal.aborted ? IDLE : failed(error)))
        .then((last) => {
          running = undefined;
          return tell(last);
        });
      running = { modelId, abort, done };
      return done;
    },
    async uninstall(modelId: string): Promise<void> {
      // `find` doesn't see partial downloads, so a model of the catalogue can always be removed.
      if (!inCatalogue(modelId) && !(await files.find(modelId)))
        throw new Error(`There is no installed model "${modelId}".`);
      if (running?.modelId === modelId) await cancel();
      if (engine.state().modelId === modelId) await engine.stop();
      await files.remove(modelId);
      // This event makes the windows read the list of models again.
      if (!running) tell(IDLE);
    },
  };
}

const inGb = (bytes: number): string => `${(bytes / GB).toFixed(1)} GB`;
