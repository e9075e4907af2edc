import type { BigIntStats } from "node:fs";

/** Stays the same when a file is renamed. The system reuses inode numbers, so the time of creation is added. */
export const identityOf = ({ dev, ino, birthtimeNs }: BigIntStats): string => `${dev} ${ino} ${birthtimeNs}`;
