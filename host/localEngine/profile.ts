import { availableParallelism, totalmem } from "node:os";
import type { LocalHardwareProfile } from "../../contract";
import { findProgram } from "../system/findProgram";
import { runToEnd } from "../system/spawn";
import { GB } from "./catalogue";

/**
 * Finds out how much memory and which graphics card this machine has. The summary isn't translated, so it contains only
 * words that are the same in every language.
 */
export async function readProfile(): Promise<LocalHardwareProfile> {
  const card = await readGraphicsCard();
  const parts = [`${availableParallelism()} CPU`, `${Math.round(totalmem() / GB)} GB RAM`];
  if (card) parts.push(`${card.name} (${Math.round(card.bytes / GB)} GB)`);
  return { summary: parts.join(" · "), memoryBytes: Math.max(totalmem(), card?.bytes ?? 0) };
}

async function readGraphicsCard(): Promise<{ name: string; bytes: number } | undefined> {
  const program = findProgram(["nvidia-smi"]);
  if (!program) return undefined;
  const query = ["--query-gpu=name,memory.total", "--format=csv,noheader,nounits"];
  const told = await runToEnd(program, query, { timeout: 5000 }).catch(() => null);
  const [, name, megabytes] = told?.stdout.match(/^(.+), *(\d+)/) ?? [];
  return name ? { name, bytes: Number(megabytes) * 1024 ** 2 } : undefined;
}
