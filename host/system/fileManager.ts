import { dirname } from "node:path";
import type { OpenResult } from "../../contract";
import { isFolder } from "../files/disk/readFile";
import { openWithSystem } from "./openWithSystem";
import { startProgram } from "./startProgram";

const settle = (action: Promise<unknown>, failure: string): Promise<OpenResult> =>
  action.then(
    () => ({ ok: true }),
    () => ({ ok: false, error: failure }),
  );

export const openPath = (path: string): Promise<OpenResult> =>
  settle(openWithSystem(path), `The system has no program that opens ${path}.`);

export function revealItem(path: string): Promise<OpenResult> {
  const reveal = async () => {
    if (process.platform === "darwin") return startProgram("open", ["-R", path]);
    if (process.platform === "win32") return startProgram("explorer", [`/select,${path}`]);
    return openWithSystem((await isFolder(path)) ? path : dirname(path));
  };
  return settle(reveal(), "The system has no file manager that could show this.");
}
