import { readdir, rm, stat, statfs } from "node:fs/promises";
import { join, resolve } from "node:path";
import type { InstalledLocalModel } from "../../contract";
import { CATALOGUE, type CatalogueModel, inCatalogue } from "./catalogue";

export type ModelOnDisk = InstalledLocalModel & { path: string };

export type ModelFiles = ReturnType<typeof openModelFiles>;

const QUANT = /(?<![a-z\d])(I?Q\d(_[A-Z\d]+)*|B?F16|F32|MXFP4)(?![a-z\d])/i;

export const sizeOf = async (path: string): Promise<number> =>
  (await stat(path).catch(() => null))?.size ?? 0;

export const partOf = (path: string): string => `${path}.part`;

/**
 * Manages the files of local models. They are in `local-models/<id>/<file>.gguf`. The user can put other models there
 * too.
 */
export function openModelFiles(dataDir: string) {
  const root = resolve(dataDir, "local-models");
  const namesIn = async (folder: string) => (await readdir(folder).catch(() => [])).sort();
  const pathOf = ({ id, primaryFile }: CatalogueModel) => join(root, id, primaryFile);

  async function read(modelId: string): Promise<ModelOnDisk[]> {
    const directory = join(root, modelId);
    const known = inCatalogue(modelId);
    // On USB sticks, macOS puts a hidden "._" file beside each file.
    const files = (await namesIn(directory)).filter((name) => /^[^.].*\.gguf$/i.test(name));
    // If a model is split into several files, the engine needs the path of the first. Files named mmproj are additions
    // for reading pictures.
    const file =
      files.find((name) => name === known?.primaryFile) ?? files.find((name) => !/^mmproj/i.test(name));
    if (!file) return [];
    const sizes = await Promise.all(files.map((name) => sizeOf(join(directory, name))));
    const displayName = known?.displayName ?? modelId;
    const bytesOnDisk = sizes.reduce((sum, size) => sum + size);
    const quant = QUANT.exec(file)?.[0].toUpperCase();
    return [{ modelId, displayName, quant, bytesOnDisk, directory, path: join(directory, file) }];
  }
  const installed = async () => (await Promise.all((await namesIn(root)).map(read))).flat();

  return {
    installed,
    pathOf,
    /** Only finds models that have a folder in `local-models`. So an id such as "../x" can't lead to another place. */
    find: async (id: string) => (await installed()).find(({ modelId }) => modelId === id),
    /**
     * Deletes a model. The id must come from `find` or from the catalogue, since any other id could lead to a folder
     * elsewhere.
     */
    remove: (id: string) => rm(join(root, id), { recursive: true, force: true, maxRetries: 3 }),
    async presentBytes(): Promise<Record<string, number>> {
      const present = async (model: CatalogueModel) =>
        (await sizeOf(pathOf(model))) ? model.roughBytes : sizeOf(partOf(pathOf(model)));
      return Object.fromEntries(
        await Promise.all(CATALOGUE.map(async (one) => [one.id, await present(one)])),
      );
    },
    async freeBytes(): Promise<number> {
      // The folder may be a link to another disk, or may not exist yet.
      const { bavail, bsize } = await statfs(root).catch(() => statfs(dataDir));
      return bavail * bsize;
    },
  };
}
