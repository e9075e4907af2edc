import type { ReactNode } from "react";
import { openClickedFile } from "../../files";
import { useTranslation } from "../../i18n";
import { useChatId } from "../chatContext/chatId";
import { parseInlineFileReference } from "./inlineFileReference";
import { useProjectFile } from "./projectFileIndex";

/** Code within a sentence. If it names a project file, a click opens the file. */
export function InlineCode({ children }: { children?: ReactNode }) {
  const { t } = useTranslation();
  const chatId = useChatId();
  const text = String(children ?? "");
  const reference = parseInlineFileReference(text);
  const paths = useProjectFile(reference?.normalizedPath);
  const [path] = paths;
  const shown = reference && /^\s*file:\/\//i.test(text) ? reference.pathText : children;
  if (!path) return <code dir="ltr">{shown}</code>;

  // Only a click finds out which of several paths exists.
  const named = paths.length > 1 ? text : path;
  const open = () => void openClickedFile(paths, { chatId, line: reference?.lineNumber, isInText: true });
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button doesn't wrap with its sentence
    <code
      dir="ltr"
      className="inline-file-name"
      // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: as above
      role="button"
      tabIndex={0}
      title={named}
      aria-label={t("chat:markdownText.openFile", { path: named })}
      onClick={open}
      onKeyDown={(event) => {
        if (event.key !== "Enter" && event.key !== " ") return;
        event.preventDefault();
        open();
      }}
    >
      {shown}
    </code>
  );
}
