/*
 * Passes messages that arrive over the transport on as window events, so that listeners in the
 * window don't need the transport. Most details are handed over as they came, but those for
 * opening a file are first reduced to a fixed list of fields.
 */
import type { OpenInEditorEvent } from "../../contract";
import { type RaisedEvent, raise } from "./raise";
import type { Transport } from "./transport";

/** Raises window events for messages from the host. */
export function raiseWindowEvents(transport: Transport): void {
  transport.on("file:open-in-editor", (_event, file: OpenInEditorEvent) => {
    // A field that the message lacks stays absent here instead of being present as undefined.
    const detail = {} as OpenInEditorEvent;
    for (const field of OPEN_IN_EDITOR_FIELDS)
      if (field in file) Object.assign(detail, { [field]: file[field] });
    raise("vantre-show-monaco-editor", detail);
  });
  for (const name of ["chat:start-new", "browser:open-internal-tab", "browser:bridge:request"])
    transport.on(name, (_event, detail) => raise(...([name, detail] as RaisedEvent)));
}

export function raiseTerminalKill(transport: Transport): void {
  transport.on("terminal:kill-shortcut", () => raise("terminal-kill-shortcut"));
}

/**
 * The type check refuses names that aren't keys of the event, but it doesn't notice a missing one:
 * a new field has to be added here to get through.
 */
const OPEN_IN_EDITOR_FIELDS = [
  "filePath",
  "sourceChatId",
  "planSeed",
  "startLine",
  "endLine",
  "fromInlineFileLink",
] as const satisfies (keyof OpenInEditorEvent)[];
