import { hostText } from "../../contract";
import type { Checked } from "../models/localServers";
import type { Address, Database } from "./database";

/** Connecting and the work together may take this long. The user can't cancel them, so they need a limit. */
const ALL_MS = 30_000;

const DRIVERS = { postgres: () => import("./postgres"), mysql: () => import("./mysql") };

/**
 * Opens a connection to the database, calls `work` with it, and closes it again. Every error has a message, and the
 * password is replaced in it.
 */
export async function withDatabase<Result>(
  address: Checked<Address>,
  work: (database: Database) => Promise<Result>,
): Promise<Result> {
  const { openDatabase } = await DRIVERS[address.dbType]();
  let database: Database | undefined;
  let timer: NodeJS.Timeout | undefined;
  try {
    database = openDatabase(address);
    const late = new Promise<never>((_resolve, reject) => {
      timer = setTimeout(
        () => reject(new Error(hostText("databaseSilent", { seconds: ALL_MS / 1000 }))),
        ALL_MS,
      );
    });
    return await Promise.race([work(database), late]);
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException;
    const words = message || code || "The connection failed.";
    // A very short password isn't replaced, since ordinary words could contain it.
    throw new Error(address.password.length > 3 ? words.replaceAll(address.password, "***") : words);
  } finally {
    clearTimeout(timer);
    database?.close();
  }
}
