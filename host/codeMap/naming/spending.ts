import { join } from "node:path";
import { mapsFolder } from "../services";
import { openStored } from "../storedFile";

/**
 * A model automatically names the areas of the code map. This is what it has cost today in all projects, in dollars.
 */
export interface Spending {
  today(): number;
  add(cost: number): Promise<void>;
}

export async function openSpending(dataDir: string): Promise<Spending> {
  const file = await openStored(join(mapsFolder(dataDir), "spending.json"), { day: "", sum: 0 });
  const day = () => new Date().toDateString();
  const today = () => (file.content.day === day() ? file.content.sum : 0);
  return {
    today,
    add: (cost) => {
      file.content = { day: day(), sum: today() + cost };
      return file.save();
    },
  };
}
