import { isRecord } from "../../../contract";
import { normalizePath } from "../paths/normalizePath";
import { getStoreApi } from "../settings/host";
import { inOrder } from "../settings/inOrder";

// The host keeps what users wrote about their projects, since a routine's page has a browser of its own,
// without the windows' local storage.
const KEY = "projectDescriptions";

async function readAll(): Promise<Record<string, unknown>> {
  const stored = await getStoreApi()?.get(KEY);
  return isRecord(stored) ? stored : {};
}

export async function readKeptDescription(projectPath: string): Promise<string | undefined> {
  const text = await inOrder(KEY, readAll).then(
    (all) => all[normalizePath(projectPath)],
    () => undefined,
  );
  return typeof text === "string" ? text : undefined;
}

export const keepDescription = (projectPath: string, text: string): Promise<unknown> =>
  inOrder(KEY, async () =>
    getStoreApi()?.set(KEY, { ...(await readAll()), [normalizePath(projectPath)]: text }),
  ).catch(() => {});
