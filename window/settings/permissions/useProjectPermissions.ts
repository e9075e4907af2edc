/*
 * Holds a project's permissions and keeps them in step with the host. They are read on mount, when
 * the project or chat changes, when the window gets focus, and after the latest change has
 * settled. Reads and changes share the counter `newestLoad`: each takes the next number when it
 * starts, and a read whose number is no longer current drops its answer. An older read therefore
 * can't undo a change that is already on screen.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import type { ProjectPermissions } from "../../../contract";
import { useWindowEvent } from "../../kit";

const NOTHING_ALLOWED: ProjectPermissions = {
  allowedCommands: [],
  allowedDirectories: [],
  fileEditingAllowed: false,
  screenshotAllowed: false,
};

type Kind = "bash" | "directory";
type Lists = Partial<Pick<ProjectPermissions, "allowedCommands" | "allowedDirectories">>;

/** A project's permissions. A change shows at once, and the permissions are then read from the host again. */
export function useProjectPermissions(projectPath: string, chatId: string | null | undefined) {
  const [permissions, setPermissions] = useState(NOTHING_ALLOWED);
  const [isLoading, setLoading] = useState(true);
  const newestLoad = useRef(0);

  const load = useCallback(async () => {
    const thisLoad = ++newestLoad.current;
    // A failed read and an absent `hostAPI` both give undefined. The permissions then stay as they
    // were, but loading still ends.
    const loaded = await window.hostAPI?.project.loadPermissions(projectPath).catch(() => undefined);
    if (thisLoad !== newestLoad.current) return;
    // A missing directory list stands for the project's own directory, not for an empty list.
    if (loaded)
      setPermissions({
        allowedCommands: loaded.allowedCommands ?? [],
        allowedDirectories: loaded.allowedDirectories ?? [projectPath],
        fileEditingAllowed: loaded.fileEditingAllowed ?? false,
        screenshotAllowed: loaded.screenshotAllowed ?? false,
      });
    setLoading(false);
  }, [projectPath]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat may have changed them
  useEffect(() => {
    void load();
    return () => {
      // Makes a read that is still under way outdated, on unmount too.
      newestLoad.current++;
    };
  }, [load, chatId]);

  // Another window may have changed the permissions.
  useWindowEvent("focus", () => void load());

  const send = (call: "grantPermission" | "removePermission", kind: Kind, value: string, lists: Lists) => {
    // `lists` carries the complete new list of one kind, and the other permissions are kept.
    setPermissions({ ...permissions, ...lists });
    const thisChange = ++newestLoad.current;
    const reload = () => {
      // If changes 5 and 6 overlap, only 6 leads to a read, since one after 5 could bring back a
      // state without 6.
      if (thisChange === newestLoad.current) void load();
    };
    // A failed change reloads as well, so that what the host holds replaces what was shown in
    // advance.
    window.hostAPI?.project[call](projectPath, kind, value).then(reload, reload);
  };

  return {
    permissions,
    isLoading,
    grant: (kind: Kind, value: string, lists: Lists) => send("grantPermission", kind, value, lists),
    remove: (kind: Kind, value: string, lists: Lists) => send("removePermission", kind, value, lists),
  };
}
