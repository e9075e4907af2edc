import type { KnownProjects } from "../../host/storage/knownProjects";

const at = (folder: string) => ({ id: folder, folder });

/** For tests in which every project stays where it is. */
export const unmovedProjects: KnownProjects = {
  open: async (folder) => at(folder),
  reserve: () => () => {},
  at,
  get: at,
  isThere: () => true,
  all: () => [],
  readMark: () => undefined,
  leaveMark: async () => {},
  onLeft: () => {},
};
