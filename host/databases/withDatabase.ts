import { hostText } from "../../contract";
import type { Checked } from "../models/localServers";
import type { Address, Database } from "./database";

/** How long the whole work may take, since the form can't cancel it. */
const ALL_MS = 30_000;

const DRIVERS = { postgres: () => import("./postgres"), mysql: () => import("./mysql") };

/** One connection for one piece of work. What it throws has words, and never the password. */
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
    // A very short one would be cut out of ordinary words.
    throw new Error(address.password.length > 3 ? words.replaceAll(address.password, "***") : words);
  } finally {
    clearTimeout(timer);
    database?.close();
  }
}
