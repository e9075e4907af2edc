/*
 * Turns an image's width and height into a token estimate. estimateImageTokens reads the size from
 * a data URL by loading it in the browser, or assumes a standard size, and then applies the rules
 * of all three families. The provider picks one of the results, and an unknown provider gets the
 * highest.
 */
import type { ModelPreset } from "../../../contract";

/** Estimates how many tokens an image takes. Each family of providers has its own rule. */

interface Size {
  width: number;
  height: number;
}

const UNKNOWN_SIZE: Size = { width: 1024, height: 1024 };

const estimateAnthropicImageTokens = (width: number, height: number): number =>
  Math.ceil((width * height) / 750);

const GOOGLE_TILE = 384;
/**
 * A side of 0 still counts as one tile. An image of 1024 × 1024 takes 3 × 3 tiles, so 2322 tokens.
 */
const estimateGoogleImageTokens = (width: number, height: number): number =>
  258 * Math.ceil(Math.max(width, 1) / GOOGLE_TILE) * Math.ceil(Math.max(height, 1) / GOOGLE_TILE);

/** Models that count an image in patches of 32 × 32 pixels, with the tokens for each patch. */
const PATCH_MODELS: readonly [name: string, factor: number][] = [
  ["4.1-mini", 1.62],
  ["4.1-nano", 2.46],
  ["o4-mini", 1.72],
];
const MOST_PATCHES = 1536;

/** Models that count an image in tiles of 512 × 512 pixels. */
const TILE_PRICES: readonly [name: string, base: number, tile: number][] = [
  ["4o-mini", 2833, 5667],
  ["o1", 75, 150],
  ["o3", 75, 150],
  ["computer-use", 65, 129],
  ["", 85, 170],
];

/**
 * Both tables are searched by parts of the name, and the first match wins. The empty name in
 * TILE_PRICES matches every model, so it must stay last, and it's why the search there can't fail.
 */
export function estimateOpenAIImageTokens(width: number, height: number, modelName = ""): number {
  const name = modelName.toLowerCase();
  const patchModel = PATCH_MODELS.find(([part]) => name.includes(part));
  if (patchModel) return Math.ceil(countPatches(width, height) * patchModel[1]);
  const [, base, tile] = TILE_PRICES.find(([part]) => name.includes(part)) as (typeof TILE_PRICES)[number];
  return base + tile * countTiles(width, height);
}

function countPatches(width: number, height: number): number {
  const patches = Math.ceil(width / 32) * Math.ceil(height / 32);
  if (patches <= MOST_PATCHES) return patches;
  // Shrinks both sides equally until the area fits the limit. Rounding down then keeps whole
  // patches: 4000 × 3000 becomes 45 × 33, so 1485.
  const factor = Math.sqrt((MOST_PATCHES * 32 * 32) / (width * height));
  return Math.min(MOST_PATCHES, Math.floor((width * factor) / 32) * Math.floor((height * factor) / 32));
}

/**
 * Fits the image into a square of 2048, then brings the shorter side down to 768. For example,
 * 4096 × 2048 becomes 2048 × 1024 and then 1536 × 768, which is 3 × 2 tiles.
 */
function countTiles(width: number, height: number): number {
  const within = scaled({ width, height }, Math.min(2048 / width, 2048 / height));
  const small = scaled(within, 768 / Math.min(within.width, within.height));
  return Math.ceil(small.width / 512) * Math.ceil(small.height / 512);
}

const scaled = (size: Size, factor: number): Size =>
  factor < 1 ? { width: Math.floor(size.width * factor), height: Math.floor(size.height * factor) } : size;

/** Only a data URL contains the image's size. Any other reference counts as an image of average size. */
export async function estimateImageTokens(
  image: string,
  { provider, name }: Pick<ModelPreset, "provider" | "name">,
): Promise<number> {
  if (!image) return 0;
  const { width, height } = image.startsWith("data:image/") ? await measure(image) : UNKNOWN_SIZE;
  const byProvider: Record<string, number> = {
    Anthropic: estimateAnthropicImageTokens(width, height),
    Google: estimateGoogleImageTokens(width, height),
    OpenAI: estimateOpenAIImageTokens(width, height, name),
  };
  return byProvider[provider] ?? Math.max(...Object.values(byProvider));
}

const measure = (dataUrl: string): Promise<Size> =>
  new Promise((resolve) => {
    const image = new Image();
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight });
    // An image that can't be loaded gets the standard size, so the estimate goes on instead of
    // failing.
    image.onerror = () => resolve(UNKNOWN_SIZE);
    image.src = dataUrl;
  });
