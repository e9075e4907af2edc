import type { BigIntStats } from "node:fs";
import { lstat } from "node:fs/promises";

/** Stays the same when a file is renamed. The system reuses inode numbers, so the time of creation is added. */
export const identityOf = ({ dev, ino, birthtimeNs }: BigIntStats): string => `${dev} ${ino} ${birthtimeNs}`;

/** Returns nothing if there is no file or folder at `path`. */
export const readIdentity = (path: string): Promise<string | undefined> =>
  lstat(path, { bigint: true }).then(identityOf, () => undefined);
