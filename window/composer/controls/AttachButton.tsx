/*
 * Draws the paperclip button, which opens a hidden file input and hands the picked files to
 * `attachPickedFiles` for the current chat. The media preset only shapes the list of types in the
 * tooltip; it doesn't filter the dialog.
 */
import { useRef } from "react";
import { canAttachMediaKind } from "../../core";
import { useTranslation } from "../../i18n";
import { PaperclipIcon } from "../../kit";
import { useComposer } from "../chatInput/composerContext";
import { attachPickedFiles } from "../intake/attachFile";
import { ControlButton } from "./ControlButton";

export function AttachButton() {
  const { t } = useTranslation();
  const { chatId, editor, models } = useComposer();
  const { mediaPreset } = models;
  const picker = useRef<HTMLInputElement>(null);
  // With a preset that takes images but no videos, this gives "text, images, PDFs, Word,
  // PowerPoint, Excel".
  const types = [
    "text",
    ...(canAttachMediaKind("image", mediaPreset) ? ["images"] : []),
    ...(canAttachMediaKind("video", mediaPreset) ? ["videos"] : []),
    "PDFs, Word, PowerPoint, Excel",
  ].join(", ");

  return (
    <>
      <ControlButton
        look="square"
        label={t("chat:input.attach.ariaLabel")}
        tooltip={t("chat:input.attachFilesWithTypes", { types })}
        onClick={() => picker.current?.click()}
      >
        <PaperclipIcon size={20} />
      </ControlButton>
      {/* All types are allowed, since a file dialog can't know that a `Dockerfile` is text. */}
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          // The files are copied into an array first, because clearing the value below empties the
          // input's selection.
          void attachPickedFiles(chatId, [...(currentTarget.files ?? [])]);
          // Without this, picking the same file again would cause no event.
          currentTarget.value = "";
          editor.current?.focus();
        }}
      />
    </>
  );
}
