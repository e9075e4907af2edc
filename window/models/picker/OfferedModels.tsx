/*
 * Builds the rows for ModelList and turns a picked row into a preset. Without a query the rows are
 * sections with titles: recent models, one section for each usable provider, then the stopped
 * local models. With a query they are a flat list of matches. Picking a listed model reports its
 * preset at once, while picking a stopped one closes the list and goes through startModel.
 */
import { type ReactNode, useEffect, useMemo } from "react";
import type { ModelPreset, ModelProvider, ProviderModel, ReasoningEffort } from "../../../contract";
import { LOCAL_PROVIDER, localizeProviderName, localModelId } from "../../catalogue";
import { useIsSignInSkipped } from "../../core";
import { useTranslation } from "../../i18n";
import { useLocalEngineStore } from "../localEngine/localEngineStore";
import { startModel } from "../localEngine/startModel";
import { findLocalEngineProvider } from "../localServer/findLocalEngineProvider";
import { useMainContext } from "../mainContext/MainProvider";
import { lookForLocalServers } from "../start/lookForLocalServers";
import { ModelList } from "./ModelList";
import {
  findUsableProviders,
  type ModelRow,
  providerRows,
  recentRows,
  searchRows,
  stoppedRows,
} from "./modelRows";
import { presetForPick } from "./presetForPick";
import type { RecentModelEntry } from "./recentModels";
import { findStoppedLocalModels, type StoppedLocalModelEntry } from "./stoppedLocalModels";

interface OfferedModelsProps {
  selected: ModelPreset | null | undefined;
  /** the reasoning effort shown for the selected model */
  effort: ReasoningEffort;
  recent: readonly RecentModelEntry[];
  notice: ReactNode;
  onPick: (preset: ModelPreset) => void;
  onClose: () => void;
}

/**
 * The recently used models, the models of every usable provider, and the installed ones that the local engine doesn't
 * serve now.
 */
export function OfferedModels({ selected, effort, recent, notice, onPick, onClose }: OfferedModelsProps) {
  const { t } = useTranslation();
  const { providers, apiKeyValidationStatus } = useMainContext();
  const isSignInSkipped = useIsSignInSkipped();
  const localEngine = useLocalEngineStore();
  const local = findLocalEngineProvider(providers);
  // ModelSelector mounts this only while its list is open, so the search runs once for each
  // opening. A failed search is ignored, and the list shows what is known already.
  useEffect(() => void lookForLocalServers().catch(() => {}), []);

  // ModelList remembers its rows by this function and also asks it for all rows on each render.
  // The full list is therefore built once here and reused until one of the sources changes.
  const rowsFor = useMemo(() => {
    const usable = findUsableProviders(providers, apiKeyValidationStatus, isSignInSkipped);
    const stopped = findStoppedLocalModels(localEngine);
    const all = [
      ...titled("recent", t("chat:modelSelector.recentlyUsed"), recentRows(recent, usable)),
      ...usable.flatMap((provider) =>
        titled(provider.id, localizeProviderName(provider), providerRows(provider)),
      ),
      ...titled("stopped", localizeProviderName(local ?? LOCAL_PROVIDER), stoppedRows(stopped)),
    ];
    // Recent models are left out of the results, since the search through their providers finds
    // them and they would appear twice.
    return (query: string) =>
      query === "" ? all : [...searchRows(usable, query), ...stoppedRows(stopped, query)];
  }, [providers, apiKeyValidationStatus, isSignInSkipped, recent, localEngine, local, t]);

  // The two efforts can differ: the preset may hold none, while the shown one always has a value.
  const pick = (provider: ModelProvider, model: ProviderModel) =>
    onPick(presetForPick(provider, model, { effort: selected?.reasoning_effort, shownEffort: effort }));

  return (
    <ModelList
      rowsFor={rowsFor}
      selected={selected}
      notice={notice}
      onPick={(row) => {
        if (row.kind === "model") pick(row.provider, row.model);
        if (row.kind !== "stopped") return;
        // Closed first: the list would cover the question whether chats may lose the engine.
        onClose();
        // Null if the entry has no served name. The engine is then started without changing the
        // chosen model.
        const model = local && servedModel(local, row.entry);
        // Both steps wait for startModel to run this callback; if it doesn't, the choice stays as
        // it was. The pick comes before the start, so the preset can name a model that the
        // provider doesn't list yet.
        void startModel((api) => {
          if (model) pick(local, model);
          return api.start(row.entry.modelId, true);
        });
      }}
    />
  );
}

/**
 * An empty section gets no title, so without recent models the list begins with the first
 * provider.
 */
const titled = (key: string, text: string, rows: ModelRow[]): ModelRow[] =>
  rows.length > 0 ? [{ kind: "title", key, text }, ...rows] : [];

/** The model as the engine will list it once it runs. */
const servedModel = (
  provider: ModelProvider,
  { servedName, displayName, contextSize }: StoppedLocalModelEntry,
): ProviderModel | null =>
  servedName === null
    ? null
    : {
        id: localModelId(provider.id, servedName),
        name: servedName,
        displayName,
        isManual: false,
        apiEndpoint: provider.apiEndpoint,
        ...(contextSize ? { max_tokens: contextSize } : {}),
      };
