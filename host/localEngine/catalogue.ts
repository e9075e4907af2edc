import { hostText, type LocalModelCandidate, type LocalModelSelection } from "../../contract";

export interface CatalogueModel {
  id: string;
  displayName: string;
  quant: string;
  parameterLabel: string;
  repository: string;
  primaryFile: string;
  /** the approximate size of the download; the exact size comes from Hugging Face */
  roughBytes: number;
  /** how much memory the model needs with a full context */
  memoryBytes: number;
}

/** The size of a model's context in tokens. The agent's prompt and tools must fit, and leave room to work. */
export const CONTEXT_SIZE = 32_768;
/** The share of the memory that a model may take. The rest is for the system and the user's other programs. */
const SHARE_OF_MEMORY = 0.7;
export const GB = 1024 ** 3;

const qwen = (size: string, fileGb: number, memoryGb: number): CatalogueModel => ({
  id: `qwen3-${size.toLowerCase()}`,
  displayName: `Qwen3 ${size}`,
  quant: "Q4_K_M",
  parameterLabel: size,
  repository: `Qwen/Qwen3-${size}-GGUF`,
  primaryFile: `Qwen3-${size}-Q4_K_M.gguf`,
  roughBytes: Math.round(fileGb * GB),
  memoryBytes: memoryGb * GB,
});

/**
 * The models that the user can download and run on this computer, from the smallest to the largest. All of them can
 * call tools.
 */
export const CATALOGUE: readonly CatalogueModel[] = [
  qwen("4B", 2.3, 7),
  qwen("8B", 4.7, 10),
  {
    id: "gpt-oss-20b",
    displayName: "gpt-oss 20B",
    quant: "MXFP4",
    parameterLabel: "20B",
    repository: "ggml-org/gpt-oss-20b-GGUF",
    primaryFile: "gpt-oss-20b-mxfp4.gguf",
    roughBytes: Math.round(11.3 * GB),
    memoryBytes: 14 * GB,
  },
  qwen("30B-A3B", 17.3, 22),
];

export const inCatalogue = (id: string): CatalogueModel | undefined => CATALOGUE.find((one) => one.id === id);

const largestFor = (memoryBytes: number): CatalogueModel | undefined =>
  CATALOGUE.findLast((model) => model.memoryBytes <= SHARE_OF_MEMORY * memoryBytes);

export const recommendedFor = (memoryBytes: number): CatalogueModel =>
  largestFor(memoryBytes) ?? CATALOGUE[0];

/**
 * `presentBytes` tells how many bytes of each model are already downloaded. Its keys are the ids of the
 * models.
 */
export function selectModels(memoryBytes: number, presentBytes: Record<string, number>): LocalModelSelection {
  const { id, displayName, quant } = recommendedFor(memoryBytes);
  const isBelowRequirements = !largestFor(memoryBytes);
  return {
    recommended: { id, displayName, quant },
    candidates: CATALOGUE.map((model) => candidateOf(model, memoryBytes, presentBytes[model.id] ?? 0)),
    isBelowRequirements,
    ...(isBelowRequirements && {
      warning: hostText("littleMemory", { model: displayName }),
    }),
  };
}

function candidateOf(model: CatalogueModel, availableBytes: number, present: number): LocalModelCandidate {
  const { id, displayName, quant, parameterLabel, primaryFile, memoryBytes: requiredBytes } = model;
  const eligible = requiredBytes <= availableBytes;
  return {
    entry: { id, displayName, quant, parameterLabel, primaryFile, contextSize: CONTEXT_SIZE },
    eligible,
    ...(!eligible && { reason: { kind: "memory", requiredBytes, availableBytes } }),
    totalBytes: model.roughBytes,
    alreadyPresentBytes: present,
  };
}
