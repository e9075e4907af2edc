import { useRef } from "react";
import { DOCUMENT_ATTACHMENT_TYPES, TEXT_ATTACHMENT_TYPES, VIDEO_ATTACHMENT_TYPES } from "../../catalogue";
import { canAttachMediaKind } from "../../core";
import { useTranslation } from "../../i18n";
import { PaperclipIcon } from "../../kit";
import { useComposer } from "../chatInput/composerContext";
import { attachPickedFiles } from "../intake/attachFile";
import { ControlButton } from "./ControlButton";

const FILE_TYPES = [TEXT_ATTACHMENT_TYPES, DOCUMENT_ATTACHMENT_TYPES].flatMap((types) => [
  ...new Set(types.map(({ mime }) => mime)),
  ...types.map(({ extension }) => `.${extension}`),
]);

export function AttachButton() {
  const { t } = useTranslation();
  const { chatId, editor, models } = useComposer();
  const { mediaPreset } = models;
  const picker = useRef<HTMLInputElement>(null);
  const takesImages = canAttachMediaKind("image", mediaPreset);
  const takesVideos = canAttachMediaKind("video", mediaPreset);
  const accepted = [
    ...FILE_TYPES,
    // Some systems don't know a phone's pictures by their type.
    ...(takesImages ? ["image/*", ".heic", ".heif"] : []),
    ...(takesVideos ? VIDEO_ATTACHMENT_TYPES : []),
  ];
  const types = [
    "text",
    ...(takesImages ? ["images"] : []),
    ...(takesVideos ? ["videos"] : []),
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
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        accept={accepted.join(",")}
        onChange={({ currentTarget }) => {
          void attachPickedFiles(chatId, [...(currentTarget.files ?? [])]);
          // The same file may be picked again.
          currentTarget.value = "";
          editor.current?.focus();
        }}
      />
    </>
  );
}
