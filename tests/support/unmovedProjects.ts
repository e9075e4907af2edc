import type { KnownProjects } from "../../host/storage/knownProjects";

/** For tests in which every project stays where it is. */
export const unmovedProjects: KnownProjects = {
  keyOf: (folder) => folder,
  find: (folder) => folder,
  formerPath: () => null,
  leftBy: () => [],
  gone: () => [],
  leftFolderIn: () => undefined,
  noteWritten: () => {},
  folders: () => [],
  readMark: () => undefined,
  leaveMark: async () => {},
  follow: () => {},
};
