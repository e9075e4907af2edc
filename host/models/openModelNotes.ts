import type { ModelSelection } from "../../contract";
import { createSaver } from "../storage/createSaver";
import type { Project } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";
import type { KnownServer } from "./listing/probeLocalModels";

export interface ModelNotes {
  /**
   * The port and owner of the model server on this machine to which the user connected last. Servers that belong to a
   * stored provider or to Vantre don't count.
   */
  localServer(): Promise<KnownServer | undefined>;
  setLocalServer(port: number): Promise<void>;
  /** the id of the user account that ran the server on this port when Vantre last connected to it */
  ownerOf(port: number): Promise<number | undefined>;
  setOwner(port: number, owner: number): Promise<void>;
  /** the model for the small tasks of one project */
  helperModel(project: Project): Promise<ModelSelection | null>;
  setHelperModel(project: Project, selection: ModelSelection | null): Promise<void>;
}

interface Notes {
  localPort?: number;
  owners?: Record<string, number>;
  helperModels?: Record<string, ModelSelection>;
}

export function openModelNotes(path: string, reportDamage: (what: string) => void): ModelNotes {
  let opened: Promise<Notes> | undefined;
  let notes: Notes = {};
  const open = () => {
    opened ??= readRecordFile(path, reportDamage, {
      localPort: "number",
      owners: { "*": "number" },
      helperModels: { "*": {} },
    }).then((record) => {
      notes = record as Notes;
      return notes;
    });
    return opened;
  };
  const save = createSaver(path, () => JSON.stringify(notes, null, 2));

  return {
    localServer: async () => {
      const { localPort: port, owners } = await open();
      return port === undefined ? undefined : { port, owner: owners?.[port] };
    },
    setLocalServer: async (port) => {
      if ((await open()).localPort === port) return;
      notes.localPort = port;
      await save();
    },
    ownerOf: async (port) => (await open()).owners?.[port],
    setOwner: async (port, owner) => {
      const { owners } = await open();
      if (owners?.[port] === owner) return;
      notes.owners = { ...owners, [port]: owner };
      await save();
    },
    helperModel: async ({ id }) => (await open()).helperModels?.[id] ?? null,
    setHelperModel: async ({ id }, selection) => {
      const { [id]: _, ...others } = (await open()).helperModels ?? {};
      notes.helperModels = selection ? { ...others, [id]: selection } : others;
      await save();
    },
  };
}
