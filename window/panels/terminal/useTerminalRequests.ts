import { useShortcut } from "../../keyboard";
import { useWindowEvent } from "../../kit";
import { createCommandQueue } from "./commandQueue";

const loadTerminals = () => import("./openTerminals");

const enqueueCommand = createCommandQueue();

/** What the rest of the window asks of the terminal panel, also before that has been loaded. */
export function useTerminalRequests(projectPath: string, expand: () => void): void {
  // The terminal is under way before the panel shows, which would otherwise start one of its own.
  const open = async (how: "newTerminal" | "splitTerminal", folder?: string) => {
    void (await loadTerminals())[how](projectPath, { folder });
    expand();
  };

  useWindowEvent<{ path: string }>("open-terminal-at-path", ({ path }) => void open("newTerminal", path));
  useWindowEvent<{ cmd: string }>("vantre-terminal-execute", ({ cmd }) =>
    enqueueCommand(cmd, async () => {
      expand();
      return (await loadTerminals()).whenReadyForCommands(projectPath);
    }),
  );
  useShortcut("newTerminal", () => void open("newTerminal"));
  useShortcut("splitTerminal", () => void open("splitTerminal"));
}
