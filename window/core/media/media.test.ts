/*
 * Pins down how errors are read and how a model's media support is worked out from its own data
 * and from earlier refusals. The tables run from reading an error's message and status, through
 * support and presets, to deciding whether an error is a refusal at all.
 */
import { expect, test } from "vitest";
import type { ModelPreset } from "../../../contract";
import { getErrorMessage, getHttpStatusFromError } from "../errors/readErrors";
import { canAttachMediaKind, getMediaCapabilities, getPdfSupport, stripApiKey } from "./mediaCapabilities";
import { isMediaRefusal } from "./mediaRefusal";
import { applyMediaRejections } from "./mediaRejections";

test.each([
  [{ error: { message: "inner" } }, "inner"],
  [{ message: 3, error: "text" }, "text"],
  [new Error("broken"), "broken"],
  [null, ""],
  [7, ""],
])("the message of %j", (value, message) => {
  expect(getErrorMessage(value)).toBe(message);
});

// A `code` counts only as a number that can be an HTTP status, so 42 and "404" give nothing. A
// `status` of 0 still wins over `code`. In a message, the number must come first, apart from
// spaces.
test.each([
  [{ code: 404 }, 404],
  [{ code: 42 }, undefined],
  [{ code: "404" }, undefined],
  [{ status: 0, code: 500 }, 0],
  [{ response: { status: 429 } }, 429],
  [{ message: "  503 status code (no body)" }, 503],
  [{ message: "failed with 503 status code" }, undefined],
])("the status of %j", (value, status) => {
  expect(getHttpStatusFromError(value)).toBe(status);
});

test("what a model declares outweighs what it refused, and one no outweighs a yes", () => {
  const image = (model: object, rejected: "image"[] = []) => getMediaCapabilities(model, rejected).image;
  expect(image({ visionEnabled: true, capabilities: { supportsImage: false } })).toBe("unsupported");
  expect(image({ visionEnabled: true }, ["image"])).toBe("supported");
  expect(image({})).toBe("unknown");
  expect(image({}, ["image"])).toBe("unsupported");
  // With nothing declared, support is "unknown", which is enough to attach an image but not a PDF.
  expect(canAttachMediaKind("image", {})).toBe(true);
  expect(canAttachMediaKind("pdf", {})).toBe(false);
  // Tool use outweighs the declared no, because tools can read the document.
  expect(getPdfSupport({ capabilities: { supportsPdf: false, supportsToolUse: true } })).toBe("supported");
});

test("a preset loses the kinds that its model refused", () => {
  const preset = { provider_id: "1", model_id: "m", capabilities: { supportsVideo: true } } as ModelPreset;
  const refused = applyMediaRejections(preset, { "1::m": ["image", "video"] });
  // The video refusal is dropped because the preset declares video support. Image support was
  // undeclared, so that refusal counts and also turns off `visionEnabled`.
  expect(refused).toMatchObject({
    visionEnabled: false,
    capabilities: { supportsImage: false, supportsVideo: true },
  });
  expect(applyMediaRejections(preset, { "1::other": ["image"] })).toBe(preset);
  expect(stripApiKey(preset)).toBe(preset);
  expect(stripApiKey({ ...preset, apiKey: "secret" })).toEqual(preset);
});

// The 401 case has a refusal's wording but fails on its status. "image too large" names the kind
// without refusing it, and "modalities" counts as a word for images.
test.each([
  [{ status: 400, message: "This model does not support image input" }, "image", true],
  [{ status: 401, message: "This model does not support image input" }, "image", false],
  [{ message: "Invalid API key for images" }, "image", false],
  [{ status: 400, message: "image too large" }, "image", false],
  [{ status: 422, message: "video content is not supported" }, "video", true],
  [{ message: "Only text is accepted, no modalities" }, "image", true],
  [undefined, "image", false],
] as const)("%j refuses %s: %s", (error, kind, refuses) => {
  expect(isMediaRefusal(error, kind)).toBe(refuses);
});
