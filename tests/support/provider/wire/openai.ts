/*
 * Takes the caller's key from the authorization header, empty when there is none, and builds the
 * body of a refusal.
 */
import type { Json } from "./form";

/** What both protocols of this vendor share. */

export const bearerKey = (headers: Record<string, string>): string =>
  headers.authorization?.replace(/^Bearer /, "") ?? "";

export const openaiRefusal = (
  _status: number,
  message: string,
  type = "invalid_request_error",
  code?: string,
): Json => ({ error: { message, type, param: null, code: code ?? null } });
