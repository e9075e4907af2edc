/*
 * Renders the copy and download buttons of a diagram. Each hands an async action to one shared
 * button, which passes the resulting boolean to the `useCopied` state that swaps its icon and
 * label. A rejected action is swallowed and leaves that state as it was.
 */
import { useTranslation } from "../../i18n";
import { CheckIcon, CopyIcon, copyText, DownloadIcon, type Icon, IconButton, useCopied } from "../../kit";
import { copyDiagramImage, saveDiagram } from "./diagramFiles";

interface DoneButtonProps {
  icon: Icon;
  label: string;
  doneLabel: string;
  disabled?: boolean;
  /** returns whether the action was done */
  run(): Promise<boolean>;
}

/** A button that shows a check mark for a moment after its action was done. */
function DoneButton({ icon, label, doneLabel, disabled, run }: DoneButtonProps) {
  const [isDone, setDone] = useCopied();
  return (
    <IconButton
      icon={isDone ? CheckIcon : icon}
      label={isDone ? doneLabel : label}
      disabled={disabled}
      iconSize={14}
      onClick={() => void run().then(setDone, () => {})}
    />
  );
}

/**
 * Copying resolves to nothing, so its success is turned into the true that `run` must give; a
 * rejection passes through.
 */
const copied = (copying: Promise<void>) => copying.then(() => true);

export function CopyImageButton({ svg }: { svg: string }) {
  const { t } = useTranslation();
  return (
    <DoneButton
      icon={CopyIcon}
      label={t("chat:mermaid.actions.copyImage")}
      doneLabel={t("chat:message.copied")}
      run={() => copied(copyDiagramImage(svg))}
    />
  );
}

export function CopyCodeButton({ code }: { code: string }) {
  const { t } = useTranslation();
  return (
    <DoneButton
      icon={CopyIcon}
      label={t("chat:message.copyCode")}
      doneLabel={t("chat:message.copied")}
      run={() => copied(copyText(code))}
    />
  );
}

/**
 * Without an svg the button is disabled and `run` gives false. False also comes from a cancelled
 * folder dialog and from the plain browser download, whose outcome can't be known.
 */
export function DownloadButton({ svg }: { svg?: string }) {
  const { t } = useTranslation();
  return (
    <DoneButton
      icon={DownloadIcon}
      label={t("chat:mermaid.actions.downloadSvg")}
      doneLabel={t("chat:mermaid.actions.downloaded")}
      disabled={!svg}
      run={async () => Boolean(svg) && saveDiagram(svg as string)}
    />
  );
}
