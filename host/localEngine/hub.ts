import { hostText, isRecord } from "../../contract";
import { withTimeLimit } from "../async/linkedAbort";
import { hostFetch } from "../network/hostFetch";
import type { CatalogueModel } from "./catalogue";

export interface HubFile {
  address: string;
  bytes: number;
  sha256: string;
}

const LISTING_LIMIT_MS = 60_000;

/** Asks the website that offers a model for the address, the size and the checksum of the model's file. */
export async function findHubFile(model: CatalogueModel, signal: AbortSignal): Promise<HubFile> {
  const { repository, primaryFile } = model;
  const hub = (process.env.HF_ENDPOINT || "https://huggingface.co").replace(/\/+$/, "");
  const { host } = new URL(hub);
  const response = await hostFetch(`${hub}/api/models/${repository}/tree/main`, {
    signal: withTimeLimit(signal, LISTING_LIMIT_MS),
  }).catch((error) => {
    throw new Error(hostText("hubUnreachable", { host, reason: error.message || error.code }));
  });
  const listing: unknown = await response.json().catch(() => null);
  if (!response.ok) throw new Error(hostText("hubRefused", { host, status: response.status, repository }));
  // The answer isn't always the list of files. It can also be the sign-in page of a public network, or be cut off.
  if (!Array.isArray(listing)) throw new Error(hostText("hubWithoutList", { host, repository }));
  const file = listing
    .filter(isRecord)
    .find(({ path }) => String(path).toLowerCase() === primaryFile.toLowerCase());
  if (!file) throw new Error(hostText("hubWithoutFile", { host, file: primaryFile, repository }));
  const { oid, size = file.size } = isRecord(file.lfs) ? file.lfs : ({} as Record<string, unknown>);
  if (typeof oid !== "string" || !/^[\da-f]{64}$/.test(oid) || !Number.isSafeInteger(size))
    throw new Error(hostText("hubWithoutChecksum", { host, file: primaryFile }));
  return { address: `${hub}/${repository}/resolve/main/${file.path}`, bytes: size as number, sha256: oid };
}
