/*
 * Binds the studio channels to functions that tidy their arguments before sending. Names and
 * folders that are needed go through a blank check first, and optional values of unknown type are
 * turned into text or a fallback.
 */
import { guarded, requireNonBlank } from "../blankGuard";
import type { Channels } from "../channels";

export function studioMembers({ request }: Channels) {
  // Replaces anything that isn't a string, but keeps every string, even an empty one.
  const textOr = <Fallback>(value: unknown, fallback: Fallback): string | Fallback =>
    typeof value === "string" ? value : fallback;
  return {
    studioListProjects: request("studio:list-projects"),
    studioGetRoot: request("studio:get-root"),
    studioCreateProject: (name: string, description?: unknown) =>
      request("studio:create-project")(requireNonBlank(name), textOr(description, "")),
    studioUpdateProjectMeta: guarded(request("studio:update-project-meta")),
    studioListContext: guarded(request("studio:list-context")),
    studioAttachContext: guarded(request("studio:attach-context")),
    studioAddDocument: guarded(request("studio:add-document")),
    studioReadInstructions: guarded(request("studio:read-instructions")),
    // Unlike textOr, this converts other values: 12 is sent as "12". The nullish check comes
    // first, since String(null) would give "null".
    studioWriteInstructions: (project: string, text?: unknown, before?: string) =>
      request("studio:write-instructions")(requireNonBlank(project), String(text ?? ""), before),
    studioLooseRoot: request("studio:loose-root"),
    studioLooseProject: request("studio:loose-project"),
    studioPickFolder: request("studio:pick-folder"),
    // A name or description that isn't a string is sent as undefined, so the host can tell it from
    // a given text.
    studioAdoptFolder: (folder: string, name?: unknown, description?: unknown) =>
      request("studio:adopt-folder")(
        requireNonBlank(folder),
        textOr(name, undefined),
        textOr(description, undefined),
      ),
    studioRemoveProject: guarded(request("studio:remove-project")),
    studioMoveChat: guarded(request("studio:move-chat"), 0, 1, 2),
  };
}
