import { type KnownProjects, projectIn } from "../../host/storage/knownProjects";

/** For tests in which every project stays where it is. */
export const unmovedProjects: KnownProjects = {
  open: async (folder) => projectIn(folder),
  reserve: () => () => {},
  at: projectIn,
  get: projectIn,
  isThere: () => true,
  look: async () => true,
  all: () => [],
  readMark: () => undefined,
  leaveMark: async () => {},
  onLeft: () => {},
};
