import { join } from "node:path";
import {
  isLocalEndpoint,
  type ProjectSuggestions,
  type PromptSuggestion,
  type SuggestionContext,
} from "../../../contract";
import { inProject } from "../../channels/inProject";
import type { OpenChats } from "../../chats/openChats";
import { SideRecords } from "../../chats/sideRecords/sideRecords";
import type { HostModels } from "../../models/hostModels";
import type { CallModel } from "../../models/modelCall";
import type { KnownProjects, Project } from "../../storage/knownProjects";
import { hasShape } from "../../storage/shapes";
import type { Windows } from "../../windows/windows";
import { KINDS, writeSuggestions } from "./writeSuggestions";

export interface SuggestionChannelServices {
  chats: OpenChats;
  known: KnownProjects;
  hostModels: HostModels;
  callModel: CallModel;
  windows: Windows;
}

/** After a failure, such as a wrong API key, the model isn't asked for suggestions for this long. */
const REST_AFTER_FAILURE_MS = 10 * 60_000;

/**
 * An empty chat suggests some prompts to the user. A model writes them for the project. They are stored, and shown
 * until the user takes one or asks for others.
 */
export function suggestionChannels({
  chats,
  known,
  hostModels,
  callModel,
  windows,
}: SuggestionChannelServices) {
  const records = new SideRecords();
  const failedAt = new Map<string, number>();
  const underWay = new Map<string, Promise<PromptSuggestion[] | null>>();
  const pathOf = (project: Project) => join(chats.projectFolder(project), "suggestions.json");
  const read = async (project: Project) => {
    const stored = await records.read(pathOf(project));
    return hasShape(stored, [{ kind: "string", title: "string", "emoji?": "string", prompt: "string" }])
      ? (stored as PromptSuggestion[])
      : null;
  };

  /**
   * Lets the model for small tasks write suggestions. Returns null if a local model is in use, since the user's chat
   * would have to wait until the suggestions are written.
   */
  function write(project: Project, context: SuggestionContext): Promise<PromptSuggestion[] | null> | null {
    const preset = hostModels.helper(project);
    if (!preset || context.activeProviderIsLocal || isLocalEndpoint(preset.apiEndpoint)) return null;
    const begun = underWay.get(project.id);
    if (begun) return begun;
    const writing = writeSuggestions(project, context, { chats, callModel, preset })
      .catch(() => {
        failedAt.set(project.id, Date.now());
        return null;
      })
      .finally(() => underWay.delete(project.id));
    underWay.set(project.id, writing);
    return writing;
  }

  const push = ({ folder }: Project, suggestions: PromptSuggestion[] | null) =>
    windows.broadcast("shortcuts:updated", { projectPath: folder, suggestions, isGenerating: false });

  return inProject(known, {
    "shortcuts:get-project": async (_caller, project, context): Promise<ProjectSuggestions> => {
      const suggestions = await read(project);
      if (suggestions?.length === KINDS.length) return { suggestions, isGenerating: false };
      const hasJustFailed = Date.now() - (failedAt.get(project.id) ?? 0) < REST_AFTER_FAILURE_MS;
      const begin = () => write(project, context ?? {});
      // A newly opened window of Vantre hasn't yet told the host which model is for small tasks.
      const isEarly = !hostModels.isHelperTold(project);
      const writing = hasJustFailed
        ? null
        : isEarly
          ? hostModels.whenHelperTold(project).then(begin)
          : begin();
      writing?.then(async (written) => {
        const all = fill(suggestions, written);
        if (written) await records.write(pathOf(project), all).catch(() => {});
        push(project, all);
      });
      return { suggestions, isGenerating: writing !== null };
    },
    "shortcuts:refresh-project": async (_caller, project, context): Promise<ProjectSuggestions> => {
      const suggestions = await write(project, context ?? {});
      if (suggestions) await records.write(pathOf(project), suggestions);
      return { suggestions, isGenerating: false };
    },
    "shortcuts:consume-slot": async (_caller, project, kind, prompt, context) => {
      const others = ((await read(project)) ?? []).filter(
        (one) => one.kind !== kind || one.prompt !== prompt,
      );
      await records.write(pathOf(project), others);
      const all = fill(others, await write(project, context ?? {}));
      await records.write(pathOf(project), all);
      push(project, all);
    },
  });
}

/** Returns the kept suggestions, and a new one for each kind that is missing. */
function fill(
  kept: PromptSuggestion[] | null,
  written: PromptSuggestion[] | null,
): PromptSuggestion[] | null {
  const all = [...(kept ?? []), ...(written ?? [])];
  const suggestions = KINDS.flatMap((kind) => all.find((one) => one.kind === kind) ?? []);
  return suggestions.length ? suggestions : null;
}
