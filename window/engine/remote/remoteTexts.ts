/*
 * Builds the one-line detail of a permission request, the translated sentence that tells how a
 * remote request ended, and a checked list of questions. The exported functions don't depend on
 * each other and keep no state. Optional parts that are missing or malformed are left out or
 * replaced by a fallback.
 */
import type { PermissionInfo, PermissionRequest, QuestionItem } from "../../../contract";
import type { RemoteSettlement } from "../../context";
import { i18n } from "../../i18n";

/**
 * The order is the priority: if a call has both `command` and `path`, the command is shown.
 */
const TELLING_ARGUMENTS = ["cmd", "command", "file_path", "path", "pattern", "url"];
const LONGEST_DETAIL = 220;

/** Names the tool and the file, command or other argument that it will use. */
export function permissionDetailLine({ toolCall }: PermissionRequest): string {
  if (!toolCall) return "";
  const { name, args } = toolCall;
  const told = TELLING_ARGUMENTS.map((key) => args?.[key]).find((value) => typeof value === "string");
  const detail = (told as string | undefined) ?? JSON.stringify(args ?? {});
  return `${name}: ${detail.length > LONGEST_DETAIL ? `${detail.slice(0, LONGEST_DETAIL)}…` : detail}`;
}

export function settlementText({
  resolvedBy,
  resolvedByDevice: device,
  allowed,
  answers,
}: RemoteSettlement): string {
  // Checked first, because this text has no variant that names a device.
  if (resolvedBy === "timeout") return i18n.t("chat:remoteTurn.settledTimeout");
  // Answers count before `allowed`, so an allowed request with answers reads "Answered". An empty
  // list of answers falls through to `allowed`.
  const outcome =
    resolvedBy === "cancelled" ? "Cancelled" : answers?.length ? "Answered" : allowed ? "Allowed" : "Denied";
  // The outcome becomes part of the translation key, as in `settledAllowedOn`, so its words can't
  // change alone.
  return device
    ? i18n.t(`chat:remoteTurn.settled${outcome}On`, { device })
    : i18n.t(`chat:remoteTurn.settled${outcome}`);
}

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

/** Returns the valid questions. They come from another program, so their form isn't guaranteed. */
export function readQuestions(info: Extract<PermissionInfo, { type: "question" }>): QuestionItem[] {
  const questions = Array.isArray(info.questions) ? info.questions : [];
  const valid = questions
    .filter((item) => isText(item?.question))
    .map(({ question, header, options, multiSelect }): QuestionItem => {
      const choices = (Array.isArray(options) ? options : [])
        .filter((option) => isText(option?.label))
        .map(({ label, description }) => ({ label, ...(isText(description) && { description }) }));
      return {
        question,
        ...(isText(header) && { header }),
        ...(choices.length > 0 && { options: choices }),
        ...(multiSelect === true && { multiSelect }),
      };
    });
  return valid.length === 0 && isText(info.question) ? [{ question: info.question }] : valid;
}
