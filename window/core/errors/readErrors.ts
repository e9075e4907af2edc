import { localizeHostText } from "../../i18n";

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;

/** The text of an error in any form, or "" if it has none. */
export function getErrorMessage(value: unknown): string {
  if (typeof value === "string") return value;
  if (!isObject(value)) return "";
  const { message, error } = value;
  if (value instanceof Error || typeof message === "string") return String(message);
  if (typeof error === "string") return error;
  return isObject(error) && typeof error.message === "string" ? error.message : "";
}

/** The HTTP status of a provider's error. Providers store it in different fields. */
export function getHttpStatusFromError(value: unknown): number | undefined {
  if (!isObject(value)) return undefined;
  const { status, response, code, message } = value;
  if (typeof status === "number") return status;
  if (isObject(response) && typeof response.status === "number") return response.status;
  if (typeof code === "number" && isHttpStatus(code)) return code;
  const written = typeof message === "string" ? /^\s*(\d{3})\s+status code\b/i.exec(message) : null;
  return written && isHttpStatus(Number(written[1])) ? Number(written[1]) : undefined;
}

const isHttpStatus = (code: number): boolean => code >= 100 && code <= 599;

/** The host's error text without the prefix that IPC adds, translated if a translation exists. */
export const getHostErrorMessage = (value: unknown): string =>
  localizeHostText(getErrorMessage(value).replace(/^Error invoking remote method '[^']*': (?:Error: )?/, ""));
