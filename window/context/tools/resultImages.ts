/*
 * Handles pictures and documents inside tool results in two separate ways.
 * extractImagesFromToolResult searches a result at any depth and collects the image data, while
 * stubMediaInToolResult builds a result whose data is replaced by a note. Both treat a batch
 * specially by going into the output of each of its results. Neither changes the result it's
 * given.
 */
import { isRecord } from "../../../contract";
import { base64SizeKb, buildAttachmentStubText } from "./mediaStubs";

/** Finds images in tool results, and replaces images and documents with texts. */

export interface ExtractedImage {
  /** the data without the beginning of a data URL */
  base64Data: string;
  filePath?: string;
  fileName?: string;
  mimeType?: string;
  fileSize?: number;
}

/**
 * Tools may give a data URL or wrapped lines. "data:image/png;base64,AA\nBB" becomes "AABB", and
 * plain base64 just loses its white space.
 */
const stripDataUrlPrefix = (text: string): string =>
  text.replace(/^\s*data:[^,]*?;base64,/i, "").replace(/\s+/g, "");

/**
 * Turns empty strings into undefined, so that ?? moves on to the next candidate.
 */
const textOf = (value: unknown): string | undefined =>
  typeof value === "string" && value ? value : undefined;

interface Base64Source extends Record<string, unknown> {
  data: string;
}
const isBase64Source = (source: unknown): source is Base64Source =>
  isRecord(source) && source.type === "base64" && typeof source.data === "string";

/** The path where a screenshot was saved. */
function pathOf({ metadata, filePath }: Record<string, unknown>): string | undefined {
  const { imagePath, absolutePath } = isRecord(metadata) ? metadata : {};
  // The metadata comes first, and the picture's own filePath is used only if it names no path.
  return textOf(imagePath) ?? textOf(absolutePath) ?? textOf(filePath);
}

const batchResults = (payload: Record<string, unknown>): Record<string, unknown> | undefined =>
  payload._batch === true && isRecord(payload.results) ? payload.results : undefined;

export function extractImagesFromToolResult(payload: unknown): ExtractedImage[] {
  if (Array.isArray(payload)) return payload.flatMap(extractImagesFromToolResult);
  if (!isRecord(payload)) return [];
  const results = batchResults(payload);
  // In a batch, only the outputs are searched. An image beside the results isn't collected, and a
  // result that isn't an object gives none.
  if (results)
    return Object.values(results).flatMap((result) =>
      isRecord(result) ? extractImagesFromToolResult(result.output) : [],
    );
  // A readable image ends the search on this level, so its fields aren't searched for more. An
  // image without data in a known form is searched like any other object.
  const image = payload.type === "image" && readImage(payload);
  return image ? [image] : Object.values(payload).flatMap(extractImagesFromToolResult);
}

function readImage(payload: Record<string, unknown>): ExtractedImage | undefined {
  const { base64Data, source, fileSize } = payload;
  const fileName = textOf(payload.fileName);
  // Missing values are left out as keys and not set to undefined, which keeps the extracted object
  // free of empty fields.
  const more = {
    ...(fileName && { fileName }),
    ...(typeof fileSize === "number" && { fileSize }),
  };
  const withType = (filePath: string | undefined, mimeType: string | undefined) => ({
    ...(filePath && { filePath }),
    ...(mimeType && { mimeType }),
    ...more,
  });
  // Images come in two forms: with the data in base64Data, or in a source object. If both are
  // there, base64Data wins.
  if (typeof base64Data === "string")
    return {
      base64Data: stripDataUrlPrefix(base64Data),
      ...withType(textOf(payload.filePath), textOf(payload.mimeType)),
    };
  if (isBase64Source(source))
    return {
      base64Data: stripDataUrlPrefix(source.data),
      ...withType(pathOf(payload), textOf(source.media_type)),
    };
  return undefined;
}

/** Returns a copy of a result in which texts replace the data of images and documents. */
export function stubMediaInToolResult(payload: unknown): unknown {
  // Arrays aren't gone through here, so a caller with a list has to map over its items, as
  // storedResultText does.
  if (!isRecord(payload)) return payload;
  const results = batchResults(payload);
  if (results) {
    // Copies each level down to the output, so the stored result keeps its data.
    const stubbed = Object.entries(results).map(([key, result]) => [
      key,
      isRecord(result) && "output" in result
        ? { ...result, output: stubMediaInToolResult(result.output) }
        : result,
    ]);
    return { ...payload, results: Object.fromEntries(stubbed) };
  }
  // Both data fields leave the copy here, and each branch below puts back only what may stay. The
  // note goes into content, where stringifyStrippedPayload finds it.
  const { base64Data, source, ...rest } = payload;
  if (payload.type === "image" && typeof base64Data === "string")
    return {
      ...rest,
      ...(source !== undefined && { source }),
      content: buildAttachmentStubText({
        kind: "image",
        label: textOf(payload.fileName) ?? "image",
        mimeType: textOf(payload.mimeType) ?? "image/unknown",
        sizeKb: base64SizeKb(base64Data.length),
        diskPath: textOf(payload.filePath) ?? "original path",
        hint: "read-on-disk",
      }),
    };
  if (payload.type === "image" && isBase64Source(source)) {
    // Only the data is dropped. The type and media_type of the source remain.
    const { data, ...kept } = source;
    return {
      ...rest,
      source: kept,
      content: buildAttachmentStubText({
        kind: "image",
        label: pathOf(payload) ?? "screenshot",
        sizeKb: base64SizeKb(data.length),
        hint: "read-on-disk",
      }),
    };
  }
  if (payload.type === "pdf" && typeof base64Data === "string")
    return {
      ...rest,
      content: `[PDF: ${textOf(payload.fileName) ?? "document.pdf"} (~${base64SizeKb(base64Data.length)}KB) — use Read tool on ${textOf(payload.filePath) ?? "original path"} to view again]`,
    };
  // Without media to replace, the same object comes back, not a copy.
  return payload;
}
