import { hostText } from "../../contract";
import type { Checked } from "../models/localServers";
import type { Address, Database } from "./database";

/** The time limit for connecting and the work together, since the user can't cancel them. */
const ALL_MS = 30_000;

const DRIVERS = { postgres: () => import("./postgres"), mysql: () => import("./mysql") };

/** Opens a connection for `work`, and closes it. Errors always have a message, in which the password is hidden. */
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
